#pragma once

#include <string>

/// The parts of the namespace that names a message standard, or one of its messages.
struct MtfNamespace {
    std::string base;  ///< without the name
    std::string version;
    std::string name;
    std::string organization;
    std::string messageType;
    std::string standard;
};

/// False, and nothing assigned, when the namespace has none of the known forms.
bool ParseMtfNamespace(const std::string& text, MtfNamespace& parts);

bool NamespaceMatchesStandard(const std::string& text, const std::string& candidate, const std::string& name,
                              const std::string& organization, const std::string& version,
                              const std::string& standard);
