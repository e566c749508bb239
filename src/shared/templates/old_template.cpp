#include "shared/templates/old_template.h"

#include <algorithm>
#include <cstdint>
#include <string>

#include "api/plain/entry_list.h"
#include "api/plain/ownership.h"
#include "api/tree/node_kinds.h"
#include "api/tree/owned_tree.h"
#include "runtime/byte_codec.h"
#include "runtime/log.h"
#include "runtime/source_location.h"
#include "runtime/text_codec.h"
#include "shared/templates/template_settings.h"

namespace Shared {

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfTemplate;
using Dunex::Engine::MtfTemplateFile;
using Dunex::Engine::OwnedTree;

namespace {

/// The text ends early, or a count cannot be right.
struct Damaged {};

void DecodeValues(MtfNode* first) {
    for (MtfNode* node = first; node; node = node->next) {
        if (!HoldsValue(*node)) {
            DecodeValues(node->GetFirstChild());
        } else if (const char* const value = node->GetValue()) {
            const std::string decoded = DecodeText(value);
            if (decoded != value) node->SetValue(decoded.c_str());
        }
    }
}

/// Reads what stands at the position of the buffer, one function for each structure.
class OldTemplateReader {
public:
    explicit OldTemplateReader(std::string_view text) {
        buffer_.data = reinterpret_cast<unsigned char*>(const_cast<char*>(text.data()));
        buffer_.capacity = static_cast<std::uint32_t>(std::min<std::size_t>(text.size(), UINT32_MAX));
    }

    void Skip(std::uint32_t bytes) {
        if (bytes > buffer_.capacity - buffer_.position) throw Damaged();
        buffer_.position += bytes;
    }

    std::uint32_t Number() {
        std::uint32_t number = 0;
        if (CS_Decode_U32(&buffer_, &number) != 0) throw Damaged();
        return number;
    }

    std::string Text() {
        char* text = nullptr;
        if (CS_Decode_String(&buffer_, &text) != 0) throw Damaged();
        const Owned<char> taken(text);
        return DecodeText(std::string(TextOf(text)));
    }

    MtfTemplate Template() {
        Dunex::Engine::MsgId id;
        id.zoroId = FixedText(11);
        id.className = FixedText(11);
        id.mtfId = FixedText(21);
        Number();  // of the template

        MtfTemplate content;
        content.SetMessage(id);
        parse_node_t* nodes = nullptr;
        if (__D_parse_node_t(&buffer_, &nodes) != 0) throw Damaged();
        const OwnedTree tree(nodes);
        DecodeValues(tree.get());
        content.SetTree(tree.get());
        AddInOrder(content, AllSettings());
        return content;
    }

private:
    /// May fill its place to the last byte.
    std::string FixedText(std::uint32_t width) {
        const char* const begin = reinterpret_cast<const char*>(buffer_.data) + buffer_.position;
        Skip(width);
        return DecodeText({begin, std::find(begin, begin + width, '\0')});
    }

    /// Each entry takes bytes of the text, so a count that is too large ends with it.
    template <class Record, class Read> Record* List(Read read) {
        ListBuilder<Record> list;
        for (std::uint32_t count = Number(); count > 0; --count) read(list.Append());
        return list.Take();
    }

    NUMBER_RANGE_T* Ranges() {
        return List<NUMBER_RANGE_T>([this](NUMBER_RANGE_T& range) {
            range.start = Number();
            range.end = Number();
        });
    }

    Settings AllSettings() {
        Settings settings;
        for (std::uint32_t count = Number(); count > 0; --count) {
            settings.emplace_back(NewZeroed<MTF_TEMPLATE_SETTINGS_T>());
            MTF_TEMPLATE_SETTINGS_T& set = *settings.back();
            set.set_prod_no = Number();
            set.flags = Number();
            set.name = NewTextOrNull(Text());
            set.alternatives = Alternatives();
            set.fields = Fields();
        }
        return settings;
    }

    MTF_TEMPLATE_ALT_SETTINGS_T* Alternatives() {
        return List<MTF_TEMPLATE_ALT_SETTINGS_T>([this](MTF_TEMPLATE_ALT_SETTINGS_T& alternative) {
            alternative.fld_pos = Number();
            alternative.flags = Number();
            ReleaseAll(Ranges());  // nobody asks for them any more, nor for the number at the end
            alternative.hidden = Ranges();
            Number();
        });
    }

    MTF_TEMPLATE_FLD_SETTINGS_T* Fields() {
        return List<MTF_TEMPLATE_FLD_SETTINGS_T>([this](MTF_TEMPLATE_FLD_SETTINGS_T& field) {
            field.fld_no = Number();
            field.comp_no = Number();
            field.flags = Number();
            field.favorite = Ranges();
            field.hidden = Ranges();
            Text();
        });
    }

    CS_BUFFER_T buffer_{};
};

}  // namespace

std::unique_ptr<MtfTemplateFile> ReadOldTemplates(std::string_view text) {
    Dunex::Engine::EntryListBuilder<MtfTemplateFile> entries;
    const auto add = [&](const std::string& name, const std::string& description,
                         const MtfTemplate& content) {
        entries.Append(std::make_unique<MtfTemplateFile>(name, description, content));
    };

    try {
        OldTemplateReader reader(text);
        if (!text.starts_with("TB")) {
            add("", "", reader.Template());
            return entries.Take();
        }
        reader.Skip(4);
        for (std::uint32_t count = reader.Number(); count > 0; --count) {
            const std::string name = reader.Text();
            const std::string description = reader.Text();
            if (reader.Number() != 0) add(name, description, reader.Template());
        }
    } catch (const Damaged&) {
        Log_WriteAt(Here(), "ConvertOldTemplate failed, the template is damaged");
    }
    return entries.Take();
}

}  // namespace Shared
