#include "runtime/platform/numeric_locale.h"

NumericLocale::NumericLocale() {
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    previous_ = uselocale(plain);
}

NumericLocale::~NumericLocale() {
    uselocale(previous_);
}
