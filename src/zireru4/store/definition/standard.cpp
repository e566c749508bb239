#include "zireru4/store/definition/standard.h"

#include <algorithm>
#include <stdexcept>

#include <boost/format.hpp>

#include "runtime/mtf_namespace.h"
#include "runtime/report.h"
#include "runtime/source_location.h"

namespace Zireru4::Definition {

namespace {

/// Where a format is looked up, and what the log says when there is none: %1% is the key, %2% and %3% name
/// the standard.
template <class T> struct LookUp {
    TextMap<Ref<T>> Standard::*index;
    const char* miss;
};

constexpr char kNoMessage[] = "Unable to find MessageFormat in standard, name: %1%, Standard: %2%, %3%";
constexpr LookUp<ElementalFieldFormat> kElementalByKey{
    &Standard::elementalByKey,
    "Unable to find elemental field format in standard, firnfudn: %1%, Standard: %2%, %3%"};
constexpr LookUp<ElementalFieldFormat> kElementalByName{
    &Standard::elementalByName, "Unable to find elemental field format in standard, name: %1% (%2%) (%3%)"};
constexpr LookUp<CompositeFieldFormat> kCompositeByKey{
    &Standard::compositeByKey,
    "Unable to find composite field format in standard, firnfudn: %1%, Standard: %2%, %3%"};
constexpr LookUp<CompositeFieldFormat> kCompositeByName{
    &Standard::compositeByName,
    "Unable to find composite field format in standard, name: %1%, Standard: %2%, %3%"};
constexpr LookUp<SetFormat> kSetByXsdName{
    &Standard::setsByXsdName, "Unable to find set format in standard, xmlname: %1%, Standard: %2%, %3%"};
constexpr LookUp<SetFormat> kSetByName{
    &Standard::setsByName, "Unable to find set format in standard, name: %1%, Standard: %2%, %3%"};
constexpr LookUp<SetFormat> kSetById{&Standard::setsById,
                                     "Unable to find set format in standard, id: %1%, Standard: %2%, %3%"};

std::string TextOfMiss(const Standard& standard, const char* miss, std::string_view key) {
    return str(boost::format(miss) % key % standard.name.View() % standard.title.View());
}

void ReportMiss(const Standard& standard, const char* miss, std::string_view key) {
    ReportError(Here(), TextOfMiss(standard, miss, key));
}

template <class T>
T* Find(const Standard& standard, const LookUp<T>& lookUp, std::string_view key, Report report) {
    const TextMap<Ref<T>>& index = standard.*lookUp.index;
    const auto found = index.find(key);
    if (found != index.end()) return found->second.get();
    if (report == Report::Yes) ReportMiss(standard, lookUp.miss, key);
    return nullptr;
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
    if (report == Report::Yes) ReportMiss(*this, kNoMessage, messageFormatName);
    return nullptr;
}

ElementalFieldFormat* Standard::FindElementalFieldFormatByFirnFudn(std::string_view key,
                                                                   Report report) const {
    return Find(*this, kElementalByKey, key, report);
}

ElementalFieldFormat* Standard::FindElementalFieldFormatByName(std::string_view formatName,
                                                               Report report) const {
    return Find(*this, kElementalByName, formatName, report);
}

CompositeFieldFormat* Standard::FindCompositeFieldFormatByFirnFudn(std::string_view key,
                                                                   Report report) const {
    return Find(*this, kCompositeByKey, key, report);
}

CompositeFieldFormat* Standard::FindCompositeFieldFormatByName(std::string_view formatName,
                                                               Report report) const {
    return Find(*this, kCompositeByName, formatName, report);
}

SetFormat* Standard::FindSetFormatByXsdName(std::string_view xsdName, Report report) const {
    return Find(*this, kSetByXsdName, xsdName, report);
}

SetFormat* Standard::FindSetFormatById(std::string_view identifier, Report report) const {
    return Find(*this, kSetById, identifier, report);
}

ElementalFieldFormat& Standard::GetElementalFieldFormat(std::string_view formatName) const {
    if (auto* const format = Find(*this, kElementalByName, formatName, Report::No)) return *format;
    ReportAndThrow(Here(), TextOfMiss(*this, kElementalByName.miss, formatName));
}

SetFormat& Standard::GetSetFormat(std::string_view setName) const {
    if (SetFormat* const format = Find(*this, kSetByName, setName, Report::Yes)) return *format;
    throw std::runtime_error("Unable to find set format in standard name: " + std::string(setName));
}

SetFormat& Standard::GetSetFormatByXsdName(std::string_view xsdName) const {
    if (SetFormat* const format = Find(*this, kSetByXsdName, xsdName, Report::Yes)) return *format;
    throw std::runtime_error("Unable to find set format in standard xmlName: " + std::string(xsdName));
}

std::string_view Standard::GetAmplificationName() const {
    return amplificationName.empty() ? std::string_view("Amplification") : amplificationName.View();
}

std::string_view Standard::GetNarrativeName() const {
    return narrativeName.empty() ? std::string_view("Narrative") : narrativeName.View();
}

std::string Standard::GetNamespaceComponent() const {
    MtfNamespace parts;
    return ParseMtfNamespace(std::string(targetNamespace), parts) ? parts.base : std::string();
}

}  // namespace Zireru4::Definition
