#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "runtime/ascii.h"

/// Names for definitions: a new one each time, such as "Tavoru".
class Words {
public:
    std::string Next() {
        constexpr std::string_view consonants = "BDFGHJKLMNPRSTVWXYZC", vowels = "aeiou";
        std::size_t number = ++count_ * 7919 % 1'000'000;
        std::string word;
        for (int i = 0; i < 3; ++i, number /= 100) {
            word += consonants[number % 20];
            word += vowels[number / 20 % 5];
        }
        return word.substr(0, 1) + Ascii::ToLower(word.substr(1));
    }

private:
    std::size_t count_ = 0;
};
