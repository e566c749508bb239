#pragma once

#include <locale.h>

/// While it lives, numbers of the calling thread have a decimal point, whatever locale the host has set.
class NumericLocale {
public:
    NumericLocale();
    NumericLocale(const NumericLocale&) = delete;
    NumericLocale& operator=(const NumericLocale&) = delete;
    ~NumericLocale();

private:
    locale_t previous_;
};
