#pragma once

#include <ctime>

/// That time of the local day to which `time` belongs; `time` itself when the system cannot tell.
inline std::time_t OnLocalDayOf(std::time_t time, int hour, int minute, int second) {
    std::tm day{};
    if (!localtime_r(&time, &day)) return time;
    day.tm_hour = hour;
    day.tm_min = minute;
    day.tm_sec = second;
    day.tm_isdst = -1;  // the clock may change within the day
    const std::time_t moved = std::mktime(&day);
    return moved == -1 ? time : moved;
}
