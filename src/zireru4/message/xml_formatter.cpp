#include "zireru4/message/xml_formatter.h"

#include <optional>
#include <utility>
#include <vector>

#include "api/tree/field_walk.h"
#include "api/tree/mtf_visitor.h"
#include "api/tree/node_kinds.h"
#include "runtime/ascii.h"
#include "runtime/xml_writer.h"
#include "zireru4/message/special_places.h"
#include "zireru4/store/definition/standard.h"

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;
using Dunex::Engine::OnlyField;

namespace Zireru4 {

using namespace Definition;

namespace {

struct Classification {
    std::string_view text;     ///< in the message
    std::string_view marking;  ///< in the attribute
};

constexpr Classification kClassifications[] = {
    {"UNCLASSIFIED", "U"},
    {"CONFIDENTIAL", "C"},
    {"SECRET", "S"},
    {"TOP SECRET", "TS"},
    {"RESTRICTED", "R"},
    {"NATO UNCLASSIFIED", "NU"},
    {"NATO RESTRICTED", "NR"},
    {"NATO CONFIDENTIAL", "NC"},
    {"NATO SECRET", "NS"},
    {"NATO SECRET-SAVATE", "NS-S"},
    {"NATO SECRET-AVICULA", "NS-A"},
    {"NATO CONFIDENTIAL ATOMAL", "NCA"},
    {"NATO SECRET ATOMAL", "NSAT"},
    {"COSMIC TOP SECRET ATOMAL", "CTSA"},
    {"COSMIC TOP SECRET", "CTS"},
    {"COSMIC TOP SECRET-BALK", "CTS-BALK"},
    {"COSMIC TOP SECRET-BOHEMIA", "CTS-B"},
};

/// Empty for a text that is no classification.
std::string_view MarkingOf(std::string_view classification) {
    for (const Classification& known : kClassifications) {
        if (known.text == classification) return known.marking;
    }
    return {};
}

/// True when the group tells anything, if only that a required field has no data or that a text is empty.
bool HasContent(const MtfNode& group, const SetFormat& set) {
    for (const MtfNode* node = group.GetFirstChild(); node; node = node->next) {
        if (!HoldsValue(*node) && HasContent(*node, set)) return true;
        const char* const value = node->GetValue();
        if (!value) continue;
        if (value != Standard::kNoDataMarker) return true;
        if (set.PositionFromAutomatNumber(node->GetApos())->IsRequired()) return true;
    }
    return false;
}

/// Readers drop a text of blanks, and those around a number. In a wrong one they may be what is wrong.
bool HasWrongBlanks(std::string_view part, const ElementalFieldFormat& element) {
    const std::string_view text = Ascii::Trim(part);
    const bool areDropped = text.size() != part.size() && (text.empty() || element.IsNumber());
    return areDropped && !element.IsValid(part);
}

/// How the message is classified, repeated on every set and segment.
struct SecurityMarking {
    std::string classification, ownerProducer;
};

class XmlFormatter : public Dunex::Engine::MtfVisitor {
public:
    XmlFormatter(const MessageFormat& messageFormat, bool withGhosts, const GHOST_ITEM_T* ghosts)
        : messageFormat_(messageFormat), withGhosts_(withGhosts), levels_{{0, ghosts}} {}

    std::string Format(const MtfNode* tree) {
        marking_ = FindMarking(tree);
        StartDocument();
        VisitMessage(tree);
        WritePendingGhosts();
        return writer_.Finish();
    }

private:
    // ---- The document

    /// Empty when the standard has no security markings.
    std::optional<SecurityMarking> FindMarking(const MtfNode* tree) const {
        if (messageFormat_.standard->ismNamespace.empty()) return std::nullopt;

        SecurityMarking marking;
        for (const MtfNode* set = tree; set; set = set->next) {
            if (set->GetKind() != MtfNodeKind::Set) continue;
            const SetFormatPosition* const place =
                messageFormat_.FindComponentSetFormatPosition(set->GetProd());
            if (!place || place->GetSetFormatName() != "MSGID") continue;

            for (const MtfNode* field = set->GetFirstChild(); field; field = field->next) {
                if (field->GetKind() != MtfNodeKind::ElementalField) continue;
                const std::string value = GetMtfNodeValue(field);
                const auto& name = place->setFormat->PositionFromAutomatNumber(field->GetApos())->xmlName;
                if (name == "MessageSecurityClassification") marking.classification = MarkingOf(value);
                if (name == "MessageSecurityPolicy")
                    marking.ownerProducer = value == Standard::kNoDataMarker ? "" : value;
            }
        }
        return marking;
    }

    void StartDocument() {
        const Standard& standard = *messageFormat_.standard;
        writer_.StartElement("mtf:" + std::string(messageFormat_.xmlName));
        writer_.WriteAttribute("xmlns:mtf", standard.targetNamespace);
        writer_.WriteAttribute("xmlns:xsi", "http://www.w3.org/2001/XMLSchema-instance");
        if (marking_) writer_.WriteAttribute("xmlns:ism", standard.ismNamespace);
        WriteMarking();
        writer_.WriteAttribute("mtfid", messageFormat_.name);
        if (withGhosts_) writer_.WriteAttribute("xmlns:ghost", "urn:zolt:ghost");
    }

    void WriteMarking() {
        if (!marking_) return;
        writer_.WriteAttribute("ism:classification", marking_->classification);
        writer_.WriteAttribute("ism:ownerProducer", marking_->ownerProducer);
    }

    void StartElement(std::string_view name) {
        writer_.StartElement(name);
        if (withGhosts_) writer_.WriteAttribute("zoltid", Path());
    }

    /// Where the next element stands: "1:0" is the first one inside the second one.
    std::string Path() const {
        std::string path;
        for (const int index : indexes_) {
            if (!path.empty()) path += ':';
            path += std::to_string(index);
        }
        return path;
    }

    // ---- Segments and sets

    void VisitSegment(const MtfNode* segment) override {
        ++setNumber_;
        WritePendingGhosts();
        const SegmentComponent* const component = messageFormat_.FindSegmentComponent(segment->GetProd());
        if (component && component->IsSegmentStructure()) WriteSegment(segment, *component);
        ++indexes_.back();
        ++levels_.back().position;
    }

    void WriteSegment(const MtfNode* segment, const SegmentComponent& component) {
        // What could be inserted into the segment hangs on the item for the place behind it.
        const Level& outside = levels_.back();
        const bool hasGhosts = outside.ghost && outside.ghost->position == outside.position + 1;
        const GHOST_ITEM_T* const inside = hasGhosts ? outside.ghost->children : nullptr;

        StartElement(component.xmlName);
        WriteMarking();
        indexes_.push_back(0);
        levels_.push_back({setNumber_, inside});
        MtfVisitor::VisitSegment(segment);
        WritePendingGhosts();
        levels_.pop_back();
        indexes_.pop_back();
        writer_.EndElement();
    }

    void VisitSet(const MtfNode* set) override {
        if (attachedSets_ > 0) {
            --attachedSets_;
            ++levels_.back().position;
            return;
        }

        ++setNumber_;
        WritePendingGhosts();
        const SetFormatPosition* const place = messageFormat_.FindComponentSetFormatPosition(set->GetProd());
        const bool isRepeatable =
            withGhosts_ && place && place->IsRepeatable() && place->setFormat->GroupBeginsAtFirstField();
        if (isRepeatable) WriteRepetitionGhost(*place);
        if (place) WriteSet(set, *place, false);
        ++indexes_.back();
        ++levels_.back().position;
        if (isRepeatable) WriteRepetitionGhost(*place);
    }

    void WriteSet(const MtfNode* set, const SetFormatPosition& place, bool isAttached) {
        StartElement(place.xmlName);
        if (!isAttached) WriteMarking();
        indexes_.push_back(0);
        const int attachedSets = IsRemark(*set) ? 0 : WriteRemarksBehind(set);
        const SetFormat* const outerSet = std::exchange(set_, place.setFormat.get());
        if (IsUnrecognised(*set)) {
            WriteUnrecognisedLine(set);
        } else {
            MtfVisitor::VisitSet(set);
        }
        set_ = outerSet;
        indexes_.pop_back();
        writer_.EndElement();
        attachedSets_ = attachedSets;
    }

    /// Answers how many there are.
    int WriteRemarksBehind(const MtfNode* set) {
        int count = 0;
        for (const MtfNode* remark = set->next;
             remark && remark->GetKind() == MtfNodeKind::Set && IsRemark(*remark); remark = remark->next) {
            WriteSet(remark, *messageFormat_.FindComponentSetFormatPosition(remark->GetProd()), true);
            ++indexes_.back();
            ++setNumber_;
            ++count;
        }
        return count;
    }

    /// The word that opens the line has no other place than the text.
    void WriteUnrecognisedLine(const MtfNode* set) {
        std::string line = set->GetText();
        const std::string rest = GetMtfNodeValue(OnlyField(*set));
        if (!rest.empty()) line += std::string(Standard::kFieldSeparator) + rest;
        StartElement(set_->GetFieldFormatPosition(1)->xmlName);
        writer_.WriteString(line);
        writer_.EndElement();
    }

    // ---- Fields

    void VisitFieldGroup(const MtfNode* group) override {
        if (withGhosts_ || HasContent(*group, *set_)) {
            StartElement("GroupOfFields");
            indexes_.push_back(0);
            MtfVisitor::VisitFieldGroup(group);
            indexes_.pop_back();
            writer_.EndElement();
        }
        ++indexes_.back();
    }

    void VisitField(const MtfNode* field) override {
        const FieldFormatPosition& position = *set_->PositionFromAutomatNumber(field->GetApos());
        const std::string value = GetMtfNodeValue(field);
        const bool isNil = value == Standard::kNoDataMarker;
        if (!value.empty() && !isNil) {
            StartElement(position.xmlName);
            WriteValue(*position.ElementFromAutomatNumber(field->GetApos()), position, value);
            writer_.EndElement();
        } else if (withGhosts_ || (isNil && position.nillable)) {
            StartElement(position.xmlName);
            writer_.WriteAttribute("xsi:nil", "true");
            writer_.EndElement();
        }
        ++indexes_.back();
    }

    /// A position with several formats names the one that the value has.
    void WriteValue(const AssignedFieldFormat& format, const FieldFormatPosition& position,
                    const std::string& value) {
        if (position.HasSeveralFieldFormats()) writer_.StartElement(format.elementName);
        if (format.fieldFormat->IsComposite() && !withGhosts_) {
            WriteComponents(*format.fieldFormat->composite, value);
        } else {
            writer_.WriteString(value);
        }
        if (position.HasSeveralFieldFormats()) writer_.EndElement();
    }

    void WriteComponents(const CompositeFieldFormat& format, std::string_view value) {
        const std::vector<std::string> parts = format.SplitAnyValue(value);
        for (std::size_t i = 0; i < parts.size(); ++i) {
            const ElementalFieldFormat& element = *format.elements[i];
            writer_.StartElement(format.elementNames[i]);
            if (element.blankSpace || HasWrongBlanks(parts[i], element))
                writer_.WriteAttribute("xml:space", "preserve");
            if (!parts[i].empty()) writer_.WriteString(parts[i]);
            writer_.EndElement();
        }
    }

    // ---- Ghosts

    void WritePendingGhosts() {
        Level& level = levels_.back();
        for (; level.ghost && level.ghost->position <= level.position; level.ghost = level.ghost->next) {
            WriteGhosts(*level.ghost);
        }
    }

    /// A run of numbers enters a segment with its first number, and leaves it with the number behind its
    /// content, which belongs to no component.
    void WriteGhosts(const GHOST_ITEM_T& item) {
        int openSegments = 0;
        for (int number = item.first; number <= item.last; ++number) {
            const SegmentComponent* const component = messageFormat_.FindSegmentComponent(number);
            if (component) {
                StartGhost(*component);
                writer_.WriteAttribute("zolt-create", std::to_string(levels_.back().setNumber) + ':' +
                                                          std::to_string(number) + ':' +
                                                          std::to_string(indexes_.back()));
            }
            if (component && component->IsSegmentStructure()) {
                ++openSegments;
            } else if (component) {
                writer_.EndElement();
            } else if (openSegments > 0) {
                --openSegments;
                writer_.EndElement();
            }
        }
        for (; openSegments > 0; --openSegments) writer_.EndElement();
    }

    void WriteRepetitionGhost(const SetFormatPosition& place) {
        StartGhost(place);
        writer_.EndElement();
    }

    void StartGhost(const SegmentComponent& component) {
        StartElement("ghost:" + std::string(component.xmlName));
    }

    /// The message, or an open segment.
    struct Level {
        int setNumber;              ///< where it began
        const GHOST_ITEM_T* ghost;  ///< the next one to write
        int position = 0;           ///< nodes of the tree that were passed, by which ghosts are placed
    };

    const MessageFormat& messageFormat_;
    const bool withGhosts_;

    XmlWriter writer_;
    std::optional<SecurityMarking> marking_;
    const SetFormat* set_ = nullptr;  ///< of the fields that are visited
    std::vector<Level> levels_;
    std::vector<int> indexes_{0};  ///< of the next element on each open level, the outermost first
    int setNumber_ = 0;            ///< sets and segments so far
    int attachedSets_ = 0;         ///< of the siblings that follow, how many stand in the document already
};

}  // namespace

std::string FormatXml(const MessageFormat& messageFormat, const MtfNode* tree, bool withGhosts,
                      const GHOST_ITEM_T* ghosts) {
    return XmlFormatter(messageFormat, withGhosts, withGhosts ? ghosts : nullptr).Format(tree);
}

}  // namespace Zireru4
