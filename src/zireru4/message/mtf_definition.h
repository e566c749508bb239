#pragma once

#include "zireru4/message/message_index.h"
#include "zireru4/sn/evaluation/definition.h"

namespace Zireru4 {

/// Tells the rules of a message format what the format says.
class MtfDefinition final : public SN::IMtfDefinitionInterpreter {
public:
    explicit MtfDefinition(const MessageIndex& index) : index_(index) {}

    std::string_view GetSegmentName(int firstSetNumber) const override;
    std::string_view GetSetName(int setNumber) const override;
    std::string_view GetSetXmlName(int setNumber) const override;

    std::optional<int> GetSetNumber(int production) const override;
    std::optional<int> GetFirstAutomatNumber(int production) const override;
    SN::NodeNumbers GetNodeNumbers(int setProduction, std::uint32_t fieldPosition) const override;
    SN::FieldFormatRef GetFieldNumbers(int setProduction, int field) const override;

private:
    const MessageIndex& index_;
};

}  // namespace Zireru4
