#include "zireru4/store/definition/standard.h"

#include <stdexcept>

#include <boost/format.hpp>

#include "runtime/mtf_namespace.h"
#include "runtime/report.h"
#include "runtime/source_location.h"

namespace Zireru4::Definition {

/// Where a format is looked up, and what the log says when there is none: %1% is the key, %2% and %3% name
/// the standard.
template <class Format> struct Index {
    TextMap<Ref<Format>> Standard::*formats;
    const char* miss;
};

const Index<ElementalFieldFormat> kElementalByKey{
    &Standard::elementalByKey,
    "Unable to find elemental field format in standard, firnfudn: %1%, Standard: %2%, %3%"};
const Index<ElementalFieldFormat> kElementalByName{
    &Standard::elementalByName, "Unable to find elemental field format in standard, name: %1% (%2%) (%3%)"};
const Index<CompositeFieldFormat> kCompositeByKey{
    &Standard::compositeByKey,
    "Unable to find composite field format in standard, firnfudn: %1%, Standard: %2%, %3%"};
const Index<CompositeFieldFormat> kCompositeByName{
    &Standard::compositeByName,
    "Unable to find composite field format in standard, name: %1%, Standard: %2%, %3%"};
const Index<SetFormat> kSetByXsdName{
    &Standard::setsByXsdName, "Unable to find set format in standard, xmlname: %1%, Standard: %2%, %3%"};
const Index<SetFormat> kSetByName{&Standard::setsByName,
                                  "Unable to find set format in standard, name: %1%, Standard: %2%, %3%"};
const Index<SetFormat> kSetById{&Standard::setsById,
                                "Unable to find set format in standard, id: %1%, Standard: %2%, %3%"};

namespace {

constexpr char kNoMessage[] = "Unable to find MessageFormat in standard, name: %1%, Standard: %2%, %3%";

std::string TextOfMiss(const Standard& standard, const char* miss, std::string_view key) {
    return str(boost::format(miss) % key % standard.name.View() % standard.title.View());
}

/// The first format under a key stays.
template <class T> void Enter(TextMap<Ref<T>>& index, std::string_view key, T* format) {
    index.try_emplace(Text(HeapOf(index), key), format);
}

}  // namespace

Standard::Standard(Heap* heap)
    : name(heap), title(heap), organization(heap), messageType(heap), targetNamespace(heap), version(heap),
      messageName(heap), ismNamespace(heap), xmlLang(heap), amplificationName(heap), narrativeName(heap),
      messageFormats(heap), elementalFieldFormats(heap), compositeFieldFormats(heap), setFormats(heap),
      elementalByKey(heap), elementalByName(heap), compositeByKey(heap), compositeByName(heap),
      setsByXsdName(heap), setsByName(heap), setsById(heap) {}

void Standard::AddElementalFieldFormat(ElementalFieldFormat* format) {
    elementalFieldFormats.push_back(format);
    Enter(elementalByKey, format->format.GetFirnFudn(), format);
    Enter(elementalByName, format->format.name, format);
}

void Standard::AddCompositeFieldFormat(CompositeFieldFormat* format) {
    compositeFieldFormats.push_back(format);
    Enter(compositeByKey, format->format.GetFirnFudn(), format);
    Enter(compositeByName, format->format.name, format);
}

void Standard::AddSetFormat(SetFormat* format) {
    setFormats.push_back(format);
    Enter(setsByXsdName, format->xsdName, format);
    Enter(setsByName, format->name, format);
    Enter(setsById, format->identifier, format);
}

MessageFormat* Standard::FindMessageFormat(std::string_view messageFormatName, Report report) const {
    for (const Ref<MessageFormat>& format : messageFormats) {
        if (format->name == messageFormatName) return format.get();
    }
    if (report == Report::Yes) ReportError(Here(), TextOfMiss(*this, kNoMessage, messageFormatName));
    return nullptr;
}

template <class Format>
Format* Standard::Find(const Index<Format>& index, std::string_view key, Report report) const {
    const TextMap<Ref<Format>>& formats = this->*index.formats;
    const auto found = formats.find(key);
    if (found != formats.end()) return found->second.get();
    if (report == Report::Yes) ReportError(Here(), TextOfMiss(*this, index.miss, key));
    return nullptr;
}

template ElementalFieldFormat* Standard::Find(const Index<ElementalFieldFormat>&, std::string_view,
                                              Report) const;
template CompositeFieldFormat* Standard::Find(const Index<CompositeFieldFormat>&, std::string_view,
                                              Report) const;
template SetFormat* Standard::Find(const Index<SetFormat>&, std::string_view, Report) const;

ElementalFieldFormat& Standard::GetElementalFieldFormat(std::string_view formatName) const {
    if (auto* const format = Find(kElementalByName, formatName, Report::No)) return *format;
    ReportAndThrow(Here(), TextOfMiss(*this, kElementalByName.miss, formatName));
}

SetFormat& Standard::GetSetFormat(std::string_view setName) const {
    if (SetFormat* const format = Find(kSetByName, setName, Report::Yes)) return *format;
    throw std::runtime_error("Unable to find set format in standard name: " + std::string(setName));
}

SetFormat& Standard::GetSetFormatByXsdName(std::string_view xsdName) const {
    if (SetFormat* const format = Find(kSetByXsdName, xsdName, Report::Yes)) return *format;
    throw std::runtime_error("Unable to find set format in standard xmlName: " + std::string(xsdName));
}

std::string_view Standard::GetAmplificationName() const {
    return amplificationName.empty() ? std::string_view("Amplification") : amplificationName.View();
}

std::string_view Standard::GetNarrativeName() const {
    return narrativeName.empty() ? std::string_view("Narrative") : narrativeName.View();
}

std::string Standard::GetNamespaceComponent() const {
    const auto parts = ReadMtfNamespace(targetNamespace);
    return parts ? parts->baseNamespace : std::string();
}

}  // namespace Zireru4::Definition
