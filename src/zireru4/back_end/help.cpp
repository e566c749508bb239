#include <stdexcept>

#include <boost/filesystem/operations.hpp>

#include "runtime/platform/folders.h"
#include "zireru4/back_end/zireru4_back_end.h"
#include "zireru4/import/help/generate.h"

// Help pages lie beside the definition of their messages.

namespace Dunex::Engine {

using namespace Zireru4;
using Definition::Report;
using Definition::Standard;

namespace {

/// Where the data of the engine is, seen from its library: in a build, installed in "lib", and installed in a
/// folder of "lib" for one architecture.
constexpr const char* kDataFolders[] = {"share/dunex", "../share/dunex", "../../share/dunex"};

/// Stylesheets of the host go before those that came with the engine.
BackEnd::Path FindStylesheets(const BackEnd::Path& homeFolder) {
    const BackEnd::Path own = homeFolder.string() + "/bin/rc/";
    if (!homeFolder.empty() && is_directory(own)) return own;
    for (const char* const folder : kDataFolders) {
        const BackEnd::Path installed = EngineFolder() / folder / "help";
        if (is_directory(installed)) return installed;
    }
    return own;
}

std::string FieldPage(const Standard& standard, const std::string& key) {
    if (const auto* field = standard.Find(Definition::kElementalByKey, key, Report::No)) {
        return "fields" + std::string(field->format.name);
    }
    if (const auto* field = standard.Find(Definition::kCompositeByKey, key, Report::No)) {
        return "composites" + std::to_string(field->format.ffirn) + "-" + std::to_string(field->format.fudn);
    }
    return "fields";
}

}  // namespace

int Zireru4BackEnd::GenerateHelp(const std::string& folder, const MsgId&, const HelpPages& pages,
                                 const std::string& language) {
    MakeHelpPages(folder, FindStylesheets(homeFolder_), pages, language);
    return 0;
}

/// A message that its standard does not hold has a folder of its own there, which nobody makes.
BackEnd::Path Zireru4BackEnd::HelpFolderOfUnknown(const MsgId& id) const {
    for (const auto& baseline : baselines_) {
        if (IsNamed(baseline->Root(), id))
            return baseline->BaselineFolder() / id.zoroId.substr(id.zoroId.rfind(':') + 1);
    }
    return {};
}

/// What nobody knows has a page without a name, which does not exist.
Answer<std::string> Zireru4BackEnd::GetHelpPath(const MsgId* message, const SetId* set,
                                                const FieldId* field) {
    const MsgId* id = message;
    if (!id) id = set;
    if (!id) id = field;
    if (!id) return {-1};

    const Definition::MessageFormat* const known = LocateMessageFormat(*id, Report::No);
    std::string page = set ? "sets" : message ? "messages" : "fields";
    if (known && set) {
        const auto* format = FindSet(*known, set->setId);
        if (!format) throw std::runtime_error("Unable to find set format in standard id: " + set->setId);
        page += format->xsdName;
    } else if (known && message) {
        page += known->xmlName;
    } else if (known) {
        page = FieldPage(*known->standard, field->fieldKey);
    }
    const Path folder = known ? FindDefinitionFolder(*id) : HelpFolderOfUnknown(*id);
    return {0, folder.string() + "/" + page + ".html"};
}

}  // namespace Dunex::Engine
