#include "zireru4/import/xsd/placed_errors.h"

#include <stdexcept>

#include <gmock/gmock.h>

#include "runtime/log_file.h"

namespace {

using testing::Contains;
using testing::SizeIs;

class FaultsInManyPlaces : public testing::Test {
protected:
    void Report(const std::string& text) {
        ++place_.line;
        errors_.ReportError(Here(), text);
    }

    const LogFile log_;
    XSD::Place place_;
    XSD::PlacedErrors errors_{"/sets.xsd", [this] { return place_; }};
};

TEST_F(FaultsInManyPlaces, BecomeOneLineBehindTheTwentieth) {
    errors_.Watch([&] {
        for (int i = 1; i <= 3000; ++i) Report("Field '" + std::to_string(i) + "' is lost");
        for (int i = 1; i <= 21; ++i) Report("Not this one: '" + std::to_string(i));
        for (int i = 1; i <= 20; ++i) Report("Set '" + std::to_string(i) + "' is lost");
    });
    const auto reports = log_.Reports();
    EXPECT_THAT(reports, SizeIs(62));
    EXPECT_THAT(reports, Contains("Field '20' is lost (/sets.xsd, line 20)"));
    EXPECT_THAT(reports, Contains("Further places with the same fault: 2980, the last one: "
                                  "Field '3000' is lost (/sets.xsd, line 3000)"));
    EXPECT_THAT(reports, Contains("Further places with the same fault: 1, the last one: "
                                  "Not this one: '21 (/sets.xsd, line 3021)"));
}

TEST_F(FaultsInManyPlaces, StandInFrontOfWhatEndsTheImport) {
    const auto report = [&] {
        for (int i = 0; i < 22; ++i) Report("Lost");
    };
    EXPECT_THROW(errors_.Watch([&] { report(), throw std::runtime_error("The end"); }), std::runtime_error);
    EXPECT_THROW(errors_.Watch([&] { report(), errors_.ReportAndThrow(Here(), "The end"); }),
                 ZOLT::Exception);
    const auto reports = log_.Reports();
    ASSERT_THAT(reports, SizeIs(44));
    for (const std::size_t end : {21U, 43U}) {
        EXPECT_TRUE(reports[end - 1].starts_with("Further places with the same fault: 2"))
            << reports[end - 1];
        EXPECT_TRUE(reports[end].starts_with("The end")) << reports[end];
    }
}

}  // namespace
