#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <dunex/plain_types.h>

#include "api/tree/mtf_visitor.h"
#include "runtime/xml_writer.h"
#include "zireru4/store/definition/message_format.h"

// A message tree as XML: an element for each node, named as in the schemas. The order is that of the tree but
// for one thing: amplifications and narratives, which follow their set in tree and text, stand inside its
// element here, before the fields. One that follows no set has an element of its own.

namespace Zireru4 {

/// Writes a message tree as XML, the form that the schemas of the standard describe. With ghosts the document
/// also shows what could be inserted, each item as an empty element at its place.
///
///     const std::string document = XmlFormatter(messageFormat, false, nullptr).Format(tree);
class XmlFormatter : public Dunex::Engine::MtfVisitor {
public:
    /// `ghosts` are those that ListGhosts answers for the tree. They stay the caller's.
    XmlFormatter(const Definition::MessageFormat& messageFormat, bool withGhosts, const GHOST_ITEM_T* ghosts);

    std::string Format(const Dunex::Engine::MtfNode* tree);

    void VisitField(const Dunex::Engine::MtfNode* field) override;
    void VisitFieldGroup(const Dunex::Engine::MtfNode* group) override;
    void VisitSet(const Dunex::Engine::MtfNode* set) override;
    void VisitSegment(const Dunex::Engine::MtfNode* segment) override;

private:
    /// How the message is classified, repeated on every set and segment.
    struct SecurityMarking {
        std::string classification, ownerProducer;
    };

    /// The message, or an open segment.
    struct Level {
        int setNumber;              ///< where it began
        const GHOST_ITEM_T* ghost;  ///< the next one to write
        int position = 0;           ///< nodes of the tree that were passed, by which ghosts are placed
    };

    std::optional<SecurityMarking> FindMarking(const Dunex::Engine::MtfNode* tree) const;
    void StartDocument();

    void WriteMarking();
    void StartElement(std::string_view name);
    std::string Path() const;

    void WriteSegment(const Dunex::Engine::MtfNode* segment, const Definition::SegmentComponent& component);
    void WriteSet(const Dunex::Engine::MtfNode* set, const Definition::SetFormatPosition& place,
                  bool isAttached);
    int WriteRemarksBehind(const Dunex::Engine::MtfNode* set);
    void WriteFields(const Dunex::Engine::MtfNode* set, const Definition::SetFormat& format);
    void WriteUnrecognisedLine(const Dunex::Engine::MtfNode* set);
    void WriteValue(const Definition::AssignedFieldFormat& format,
                    const Definition::FieldFormatPosition& position, const std::string& value);
    void WriteComponents(const Definition::CompositeFieldFormat& format, std::string_view value);

    void WritePendingGhosts();
    void WriteGhosts(const GHOST_ITEM_T& item);
    void WriteRepetitionGhost(const Definition::SetFormatPosition& place);
    void StartGhost(const Definition::SegmentComponent& component);

    const Definition::MessageFormat& messageFormat_;
    const bool withGhosts_;
    const GHOST_ITEM_T* const ghosts_;

    std::optional<XmlWriter> writer_;
    std::optional<SecurityMarking> marking_;
    const Definition::SetFormat* set_ = nullptr;  ///< of the fields that are visited
    std::vector<Level> levels_;
    std::vector<int> indexes_;  ///< of the next element on each open level, the outermost first
    int setNumber_ = 0;         ///< sets and segments so far
    int attachedSets_ = 0;      ///< of the siblings that follow, how many stand in the document already
};

}  // namespace Zireru4
