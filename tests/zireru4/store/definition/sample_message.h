#pragma once

#include <string_view>

#include "zireru4/store/definition/definition_builder.h"

namespace Zireru4::Definition {

/// A message definition with something of everything, and a message that it accepts.
///
///     number                set sequence number
///      1  MSGID              1  required; the first field is always TRIP
///      2  Vehicles              segment, repeats
///      3    VEHICLE          2  required
///      4    Stops               segment, repeats
///      5      STOP           3  required
///      6      LOAD           4  optional; columnar, its fields are a group
///      7    end of Stops
///      8  end of Vehicles
///      9  ROAD               5  this or the next
///     10  FERRY              6
///     11  RMKS             998  optional; free text
///
/// Every set but RMKS may be followed by unrecognised lines, AMPN and NARR.
struct SampleMessage {
    static constexpr std::string_view kText = "MSGID/TRIP/DEPOT 4/017//\n"
                                              "VEHICLE/VAN/SMITH//\n"
                                              "STOP/OSLO/121400//\n"
                                              "LOAD\n"
                                              "/GOODS     /KG\n"
                                              "/TIMBER    /  900\n"
                                              "/NAILS     /   12//\n"
                                              "STOP/BERGEN/130815//\n"
                                              "VEHICLE/TRUCK//\n"
                                              "ROAD/NR:E16//\n"
                                              "AMPN/CLOSED AT NIGHT//\n"
                                              "RMKS/BACK ON FRIDAY//\n";

    DefinitionBuilder build;
    Standard& standard = build.standard;
    MessageFormat& format = Build();

private:
    MessageFormat& Build() {
        FieldBuilder& fields = build.fields;
        const auto number = [&](std::string_view name, std::string_view lowest, std::string_view highest) {
            return build.DefineField(name, fields.Number(lowest, highest));
        };
        FieldFormat* const name = build.DefineField("NameType", fields.Pattern("[A-Z0-9 ]{1,10}", 1, 10));
        FieldFormat* const roadNumber =
            build.DefineField("RoadNumberType", fields.Pattern("[A-Z][0-9]{1,3}", 2, 4));
        FieldFormat* const vehicle = build.DefineField("VehicleType", fields.Values({"VAN", "TRUCK"}, 3, 5));
        FieldFormat* const serial = number("SerialType", "001", "999");
        FieldFormat* const weight = number("WeightType", "1", "99999");
        CompositeFieldFormat* const time = fields.Composite(
            {number("DayType", "01", "31")->elemental.get(), number("HourType", "00", "23")->elemental.get(),
             number("MinuteType", "00", "59")->elemental.get()});
        time->elementNames[0] = "Day";
        time->elementNames[1] = "Hour";
        time->elementNames[2] = "Minute";

        build.DefineSet("MSGID", "MessageIdentifier",
                        {{"MessageName", {name}}, {"Sender", {name}}, {"SerialNumber", {serial}, false}});
        build.DefineSet("VEHICLE", "Vehicle", {{"Kind", {vehicle}}, {"Driver", {name}, false}});
        build.DefineSet("STOP", "Stop",
                        {{"Place", {name}}, {"Arrival", {build.DefineField("DayTimeType", time)}}});
        SetFormat* const load = build.DefineSet(
            "LOAD", "Load",
            {{.name = "GOODS", .formats = {name}, .inGroup = true, .justification = Justification::Left},
             {.name = "KG", .formats = {weight}, .inGroup = true, .justification = Justification::Right}});
        load->columnar = true;
        load->groupMaximum = -1;
        build.DefineSet("ROAD", "Road",
                        {{.name = "Road", .formats = {roadNumber, name}, .descriptors = {"NR", "NAME"}}});
        build.DefineSet("FERRY", "Ferry", {{"Ship", {name}}});
        build.DefineSet("RMKS", "Remarks", {{"Text", {build.freeText}}});

        SegmentStructure* const stops = build.Segment(
            "Stops", {build.Set("STOP", {.number = 3, .required = true}), build.Set("LOAD", {.number = 4})});
        SegmentStructure* const vehicles =
            build.Segment("Vehicles", {build.Set("VEHICLE", {.number = 2, .required = true}), stops});
        Alternative* const way =
            build.Choice(AlternativeKind::OneRequired,
                         {build.Set("ROAD", {.number = 5}), build.Set("FERRY", {.number = 6})});
        MessageFormat& message = *build.Message("TRIP",
                                                {build.Set("MSGID", {.number = 1, .required = true}),
                                                 vehicles, way, build.Set("RMKS", {.number = 998})},
                                                {"[1]F1A/TRIP/"});
        message.identifier = "TRIP REPORT";
        message.xmlName = "TripReport";
        return message;
    }
};

}  // namespace Zireru4::Definition
