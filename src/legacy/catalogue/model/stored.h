#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <new>
#include <string_view>
#include <type_traits>
#include <utility>

#include "legacy/text/legacy_text.h"
#include "runtime/characters.h"
#include "runtime/text_codec.h"
#include "store/heap.h"

namespace Legacy::Model {

using namespace Store;  // Text, List, Ref, ...

/// Base of structs with texts or lists. Members begin with its heap, so none of them needs a constructor:
///
///     struct Function : Stored { using Stored::Stored; Text name{InHeap()}; char mode = 0; };
struct Stored {
    explicit Stored(Heap* heap) : heap_(heap) {}
    Heap* InHeap() const { return heap_.get(); }

private:
    Ref<Heap> heap_;
};

/// A text that lies in place. What has more than so many characters, or does not fit into `width` bytes, is
/// cut at the start of a character.
template <std::size_t width, std::size_t characterCount = width> class ShortText {
public:
    ShortText() = default;
    ShortText(std::string_view text) { *this = text; }
    ShortText& operator=(std::string_view text) {
        characters_ = {};
        CutUtf8(SubCharacters(text, 0, characterCount), width).copy(characters_.data(), width);
        return *this;
    }

    std::string_view View() const {
        const auto end = std::find(characters_.begin(), characters_.end(), '\0');
        return {characters_.data(), static_cast<std::size_t>(end - characters_.begin())};
    }
    operator std::string_view() const { return View(); }
    bool empty() const { return characters_[0] == '\0'; }
    friend bool operator==(const ShortText& text, std::string_view other) { return text.View() == other; }
    friend bool operator==(const ShortText& text, const ShortText& other) = default;

private:
    std::array<char, width> characters_{};
};

/// The text by which a table finds an object. Classes of messages have nothing but a name.
template <class T> const auto& IdOf(const T& object) {
    if constexpr (requires { object.id; }) {
        return object.id;
    } else {
        return object.name;
    }
}

template <class T> const auto& ClassNameOf(const T& object) {
    if constexpr (requires { object.className; }) {
        return object.className;
    } else {
        return object.name;
    }
}

/// Things of one kind in the order of the mission file. Several classes may use the same id.
template <class T> struct Table : Stored {
    using Stored::Stored;

    /// The object keeps its place, so others may link to it.
    T& Add(std::string_view id, std::string_view className) {
        T* const object = new (Allocate(InHeap(), sizeof(T))) T(InHeap());
        if constexpr (requires { object->id; }) {
            object->id = id;
            object->className = className;
        } else {
            object->name = id;
        }
        all.push_back(object);
        const std::string_view key = StripTrailingBlanks(IdOf(*object));
        auto known = byId.find(key);
        if (known == byId.end()) known = byId.emplace(Text(InHeap(), key), List<Ref<T>>(InHeap())).first;
        known->second.push_back(object);
        return *object;
    }

    void Clear() {
        for (const Ref<T>& object : all) Destroy(InHeap(), object.get());
        all.clear();
        byId.clear();
    }

    /// The first one with the id; when its class and `className` are both not blank, the one with that very
    /// class. Blanks at the end do not count, and longer texts are cut like the stored ones.
    const T* Find(std::string_view id, std::string_view className = {}) const {
        using Id = std::remove_cvref_t<decltype(IdOf(std::declval<const T&>()))>;
        using ClassName = std::remove_cvref_t<decltype(ClassNameOf(std::declval<const T&>()))>;
        const auto known = byId.find(StripTrailingBlanks(Id(id)));
        if (known == byId.end()) return nullptr;

        const auto& objects = known->second;
        const auto classOf = [](const T& object) { return StripTrailingBlanks(ClassNameOf(object)); };
        const ClassName cutName(className);
        const std::string_view wanted = StripTrailingBlanks(cutName);
        if (wanted.empty() || classOf(*objects.front()).empty()) return objects.front().get();
        const auto found = std::find_if(objects.begin(), objects.end(),
                                        [&](const Ref<T>& object) { return classOf(*object) == wanted; });
        return found == objects.end() ? nullptr : found->get();
    }

    /// The one with this very id and class; of several, that with this number, from 0.
    const T* FindExactly(std::string_view id, std::string_view className, std::size_t number = 0) const {
        const auto known = byId.find(StripTrailingBlanks(id));
        if (known == byId.end()) return nullptr;
        const auto found =
            std::find_if(known->second.begin(), known->second.end(), [&](const Ref<T>& object) {
                return IdOf(*object) == id && ClassNameOf(*object) == className && number-- == 0;
            });
        return found == known->second.end() ? nullptr : found->get();
    }
    T* FindExactly(std::string_view id, std::string_view className, std::size_t number = 0) {
        return const_cast<T*>(std::as_const(*this).FindExactly(id, className, number));
    }

    List<Ref<T>> all{InHeap()};
    TextMap<List<Ref<T>>> byId{InHeap()};
};

}  // namespace Legacy::Model
