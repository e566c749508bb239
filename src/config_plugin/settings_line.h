#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

struct Setting {
    std::int32_t type;  ///< DUNEX_CONFIG_NUMBER, DUNEX_CONFIG_TEXT or DUNEX_CONFIG_NODE
    std::int32_t number = 0;
    std::string text = {};
};

/// Settings by their path, in byte order.
using Settings = std::map<std::string, Setting>;

// One line of a settings file: "Shared/LogFile = text /var/log/dunex.log".

std::string WriteLine(const std::string& path, const Setting& setting);

/// True for a comment and an empty line.
bool IsRemark(std::string_view line);

/// No value for a line that is no setting.
std::optional<std::pair<std::string, Setting>> ReadLine(std::string_view line);
