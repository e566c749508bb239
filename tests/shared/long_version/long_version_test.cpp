#include "shared/long_version/long_version.h"

#include <gtest/gtest.h>

#include "api/tree/growing_tree.h"
#include "shared/message_view/small_definition.h"

namespace Shared {
namespace {

using Dunex::Engine::GrowingTree;
using Dunex::Engine::MtfNodeKind;

TEST(LongVersion, PutsEachValueBesideTheNameOfItsField) {
    SmallDefinition definition;
    const std::string longName(54, 'N');
    definition.location.alternatives.front().name = longName;
    definition.heading.alternatives.front().name = "ÄÖÜ NAME";

    GrowingTree tree;
    GrowingTree::Level sets;
    GrowingTree::Level heading{tree.Append(sets, MtfNodeKind::Set, 1)};
    tree.AppendValue(heading, MtfNodeKind::ElementalField, 1, 1, "#A@*");
    tree.Append(heading, MtfNodeKind::ElementalField, 1, 3);
    tree.Append(sets, MtfNodeKind::Set, 77);  // nobody knows it
    GrowingTree::Level location{tree.Append(sets, MtfNodeKind::Set, 2)};
    GrowingTree::Level place{tree.Append(location, MtfNodeKind::CompositeField, 2, 1)};
    tree.AppendValue(place, MtfNodeKind::Component, 2, 1, "NO", 1);
    tree.AppendValue(place, MtfNodeKind::Component, 2, 1, "OSLO", 2);
    GrowingTree::Level closing{tree.Append(sets, MtfNodeKind::Set, 3)};
    tree.AppendValue(closing, MtfNodeKind::ElementalField, 3, 1, " FIRST\n SECOND\n");

    const std::string dots(55, '.');
    EXPECT_EQ(LongVersion(definition.index, tree.First()), "MSGID = MESSAGE IDENTIFICATION\n"
                                                           "    ÄÖÜ NAME" +
                                                               dots.substr(8) +
                                                               "#A@*\n"
                                                               "    MONTH" +
                                                               dots.substr(5) +
                                                               "MON:\n"
                                                               "LOCN = LOCATION\n"
                                                               "    " +
                                                               longName +
                                                               ".NOOSLO\n"
                                                               "CLOSE = CLOSING REMARKS\n"
                                                               "    FREE TEXT\n"
                                                               "        FIRST\n"
                                                               "         SECOND\n"
                                                               "        \n");

    const std::string tooLong(55, 'N');
    definition.location.alternatives.front().name = tooLong;
    EXPECT_NE(
        LongVersion(definition.index, tree.First()).find("    " + tooLong + "\n    " + dots + "NOOSLO\n"),
        std::string::npos);
}

TEST(LongVersion, PutsTheLinesOfATextBelowEachOther) {
    for (const char kind : {'F', 'f', 'B'}) {
        SmallDefinition definition;
        definition.closing.alternatives.front().kind = kind;
        GrowingTree tree;
        GrowingTree::Level sets;
        GrowingTree::Level closing{tree.Append(sets, MtfNodeKind::Set, 3)};
        tree.AppendValue(closing, MtfNodeKind::ElementalField, 3, 1, "FIRST\nSECOND");
        EXPECT_EQ(LongVersion(definition.index, tree.First()), "CLOSE = CLOSING REMARKS\n"
                                                               "    FREE TEXT\n"
                                                               "        FIRST\n"
                                                               "        SECOND\n"
                                                               "        \n")
            << kind;
    }
}

}  // namespace
}  // namespace Shared
