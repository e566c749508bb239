#pragma once

#include <string>

#include "zireru4/message/sample_standard.h"
#include "zireru4/message/xml_parser.h"

/// Trees of hut reports, or of parts of them, written as XML without the root element.
///
///      1  Identity      2  Hut      3  Weather      4  Beds, with a group of fields
///      5  Party: 6 Booking, 7 Walkers (a table)         9  HutClosed
///     10  Trail: 11 Route, 12 Detour, 13 TrailClosed, 14 Damage: 15 Finding, 16 Needed (a table)
///     19  News         20  LostAndFound                21  Greeting
class HutReport {
public:
    const Zireru4::Definition::MessageFormat& Format() const { return format_; }

    Zireru4::Definition::SetFormat& Set(std::string_view identifier) {
        return *standard_.Root().Find(Zireru4::Definition::kSetById, identifier,
                                      Zireru4::Definition::Report::Yes);
    }

    Dunex::Engine::OwnedTree Read(const std::string& content) const {
        return Zireru4::ParseXml(format_, "<r xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance'>" +
                                              content + "</r>");
    }

private:
    SampleStandard standard_;
    const Zireru4::Definition::MessageFormat& format_ = standard_.Format("HUT REPORT");
};
