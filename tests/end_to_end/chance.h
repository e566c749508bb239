#pragma once

#include <cstddef>
#include <random>
#include <string>
#include <vector>

/// Decides by chance. The same seed decides alike.
class Chance {
public:
    explicit Chance(unsigned seed) : random_(seed) {}

    int Number(int from, int to) { return std::uniform_int_distribution(from, to)(random_); }
    bool OneIn(int count) { return Number(1, count) == 1; }

    std::size_t Index(std::size_t size) {
        return static_cast<std::size_t>(Number(0, static_cast<int>(size) - 1));
    }
    template <class T> const T& Pick(const std::vector<T>& values) { return values[Index(values.size())]; }
    std::string Pick(std::initializer_list<const char*> values) {
        return values.begin()[Number(0, static_cast<int>(values.size()) - 1)];
    }

private:
    std::mt19937 random_;
};
