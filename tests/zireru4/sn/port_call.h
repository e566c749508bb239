#pragma once

#include "zireru4/sn/fixture.h"

namespace Zireru4::SN {

/// A message with something of everything: sets that are repeated, a table, segments in segments.
inline const TableDefinition kPortCall({{11, 1, "MSGID", "MessageIdentifier"},
                                        {12, 2, "PORT", "PortOfCall"},
                                        {13, 3, "CARGO", "Cargo"},
                                        {20, 4, "HARBOUR VISIT", "", true},
                                        {21, 4, "SHIP", "Ship"},
                                        {22, 5, "CREW", "Crew"},
                                        {30, 6, "DECK PLAN", "", true},
                                        {31, 6, "DECK", "Deck"},
                                        {32, 7, "LOAD", "Load"},
                                        {41, -1, "REMARK", "Remark"}});

inline OwnedTree MakePortCall() {
    return MessageOf({
        SetNode(11, {F(1, "REPORT"), F(2, "RED")}),
        SetNode(12, {F(1, "OSLO"), F(2, "5"), F(3, "-")}),
        SetNode(12, {F(1, "KIEL"), F(2, "12"), F(3, "7", 2)}),
        SetNode(12, {F(1, "KIEL NORD"), F(2, "5.0"), F(3, nullptr)}),
        SetNode(13, {F(1, "A*"), GroupNode({F(2, "COAL"), F(3, "-")}), GroupNode({F(2, "IRON"), F(3, "20")}),
                     GroupNode({F(2, "SALT"), F(3, "8")}), GroupNode({F(2, nullptr), F(3, "-")})}),
        SegmentNode(20, {SetNode(21, {F(1, "ANNA"), F(2, "16")}), SetNode(22, {F(1, "9")}),
                         SegmentNode(30, {SetNode(31, {F(1, "1")}), SetNode(32, {F(1, "COAL")})}),
                         SegmentNode(30, {SetNode(31, {F(1, "2")})})}),
        SegmentNode(20, {SetNode(21, {F(1, "BELLA"), F(2, "8")})}),
        SegmentNode(20, {SetNode(21, {F(1, "CARLA"), F(2, "20")}),
                         SegmentNode(30, {SetNode(31, {F(1, "1")}), SetNode(32, {F(1, "IRON")})})}),
        SetNode(41, {F(1, "A*")}),
    });
}

}  // namespace Zireru4::SN
