#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "zireru4/store/definition/message_format.h"
#include "zireru4/store/stored.h"

namespace Zireru4::Definition {

enum class Report : bool { No, Yes };

/// A name by which a standard knows its formats.
template <class Format> struct Index;
extern const Index<ElementalFieldFormat> kElementalByKey, kElementalByName;
extern const Index<CompositeFieldFormat> kCompositeByKey, kCompositeByName;
extern const Index<SetFormat> kSetByXsdName, kSetByName, kSetById;

/// The root of one imported message standard.
struct Standard {
    static constexpr char kStoredAs[] = "ROOT";
    static constexpr std::uint32_t kLayout = 4;
    static constexpr std::string_view kFieldSeparator = "/", kNoDataMarker = "-", kDescriptorSeparator = ":",
                                      kSetTerminator = "//", kUnrecognisedSetDescription = "Unrecognised";
    static constexpr int kMaximumLineLength = 69;

    explicit Standard(Heap* heap);

    void AddElementalFieldFormat(ElementalFieldFormat* format);
    void AddCompositeFieldFormat(CompositeFieldFormat* format);
    void AddSetFormat(SetFormat* format);

    // Null when there is none; Report::Yes writes a line to the log.
    MessageFormat* FindMessageFormat(std::string_view name, Report report) const;
    template <class Format>
    Format* Find(const Index<Format>& index, std::string_view key, Report report) const;
    // For imports, which cannot go on without: a miss is logged and thrown.
    ElementalFieldFormat& GetElementalFieldFormat(std::string_view name) const;
    SetFormat& GetSetFormat(std::string_view name) const;
    SetFormat& GetSetFormatByXsdName(std::string_view name) const;

    std::string_view GetAmplificationName() const;  ///< "Amplification" while none is set
    std::string_view GetNarrativeName() const;      ///< "Narrative" while none is set
    std::string GetNamespaceComponent() const;      ///< the BaseNamespace, which hosts pass as catalogue id

    Text name;   ///< of the standard, without version
    Text title;  ///< name, blank, version: the class name in message ids
    Text organization, messageType, targetNamespace, version, messageName;
    Text ismNamespace;  ///< of security markings; empty when the standard has none
    Text xmlLang, amplificationName, narrativeName;

    List<Ref<MessageFormat>> messageFormats;
    List<Ref<ElementalFieldFormat>> elementalFieldFormats;
    List<Ref<CompositeFieldFormat>> compositeFieldFormats;
    List<Ref<SetFormat>> setFormats;

    TextMap<Ref<ElementalFieldFormat>> elementalByKey, elementalByName;
    TextMap<Ref<CompositeFieldFormat>> compositeByKey, compositeByName;
    TextMap<Ref<SetFormat>> setsByXsdName, setsByName, setsById;
};

// Stops whoever forgets the layout number; the compiler tells both sums.
static_assert(kTotalSize<Standard, MessageFormat, SegmentStructure, Alternative, SetFormatPosition, SetFormat,
                         FieldFormatPosition, AssignedFieldFormat, FieldFormat, ElementalFieldFormat,
                         CompositeFieldFormat, Entry::Individual, Entry::ListEntry, Entry::Instructive,
                         Entry::Range::Integer, Entry::Range::Decimal, Entry::Range::AlphaNumeric> == 3264,
              "A struct has changed that lies with Standard: raise kLayout, then put the new sum here.");

}  // namespace Zireru4::Definition
