#include "zireru4/import/field_numbers.h"

#include <boost/lexical_cast.hpp>

#include "runtime/ascii.h"
#include "runtime/regex.h"

namespace Zireru4 {

std::string FieldNumbers::Key() const {
    return Definition::MakeFfirnFudnKey(ffirn, fudn);
}

FieldNumbers ReadFieldNumbers(const AppInfos& texts) {
    const auto read = [&](std::string_view key) {
        return boost::lexical_cast<std::uint32_t>(Ascii::Trim(texts.First(key)));
    };
    return {read("FieldFormatIndexReferenceNumber"), read("FudNumber")};
}

FieldNumbers ParseFfirnFudn(const std::string& text) {
    static const auto& numbers = *new Regex("([0-9]+)[-/]([0-9]+)");
    boost::smatch found;
    if (!boost::regex_search(text, found, numbers)) return {};
    const auto read = [](const std::string& digits) {
        return static_cast<std::uint32_t>(boost::lexical_cast<std::int32_t>(digits));
    };
    return {read(found[1]), read(found[2])};
}

void ReportOtherName(XSD::PlacedErrors& errors, std::string_view typeName,
                     const Definition::FieldFormat& numbered) {
    if (numbered.name == typeName) return;
    errors.ReportError(Here(), "'" + std::string(typeName) + "' has the numbers of '" +
                                   std::string(numbered.name) + "', which counts in its place.");
}

}  // namespace Zireru4
