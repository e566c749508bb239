#include "zireru4/import/help/pages.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <fstream>
#include <memory>
#include <optional>
#include <string_view>

#include <boost/filesystem/operations.hpp>
#include <libxslt/security.h>
#include <libxslt/transform.h>
#include <libxslt/xsltInternals.h>
#include <libxslt/xsltutils.h>

#include "runtime/ascii.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/report.h"
#include "runtime/text_codec.h"
#include "runtime/xml_guard.h"

namespace Zireru4 {

namespace fs = boost::filesystem;

namespace {

// ---- Transforming

template <auto release> struct Release {
    template <class T> void operator()(T* object) const { release(object); }
};
using Document = std::unique_ptr<xmlDoc, Release<xmlFreeDoc>>;
using Stylesheet = std::unique_ptr<xsltStylesheet, Release<xsltFreeStylesheet>>;
using Context = std::unique_ptr<xsltTransformContext, Release<xsltFreeTransformContext>>;
using Preferences = std::unique_ptr<xsltSecurityPrefs, Release<xsltFreeSecurityPrefs>>;

/// While one lives, what libxml2 reports in this thread goes to the log, not to the host's standard error.
class ProblemLog {
public:
    ProblemLog() : outerFunction_(xmlGenericError), outerContext_(xmlGenericErrorContext) {
        xmlSetGenericErrorFunc(this, Add);
    }
    ProblemLog(const ProblemLog&) = delete;
    ProblemLog& operator=(const ProblemLog&) = delete;
    ~ProblemLog() {
        xmlSetGenericErrorFunc(outerContext_, outerFunction_);
        problems_.erase(problems_.find_last_not_of('\n') + 1);
        if (!problems_.empty()) Log_Write("%s", problems_.c_str());
    }

    /// Called for every piece of a message.
    static void Add(void* log, const char* format, ...) {
        char text[1024];
        std::va_list arguments;
        va_start(arguments, format);
        std::vsnprintf(text, sizeof text, format, arguments);
        va_end(arguments);
        static_cast<ProblemLog*>(log)->problems_ += text;
    }

private:
    const xmlGenericErrorFunc outerFunction_;
    void* const outerContext_;
    std::string problems_;
};

Document Read(const fs::path& file) {
    return Document(xmlReadFile(file.c_str(), nullptr, XSLT_PARSE_OPTIONS));
}

/// A stylesheet can come with the standard, from anywhere: it only reads.
Preferences OnlyReading() {
    Preferences preferences(xsltNewSecurityPrefs());
    for (const xsltSecurityOption option : {XSLT_SECPREF_WRITE_FILE, XSLT_SECPREF_CREATE_DIRECTORY,
                                            XSLT_SECPREF_READ_NETWORK, XSLT_SECPREF_WRITE_NETWORK}) {
        xsltSetSecurityPrefs(preferences.get(), option, xsltSecurityForbid);
    }
    return preferences;
}

// ---- Cutting

constexpr std::string_view kOpening = "<split", kClosing = "</split>";
constexpr std::string_view kPageStart = "<html>", kRightToLeftStart = "<html dir=\"rtl\">",
                           kPageEnd = "</html>";

bool IsRightToLeft(std::string_view language) {
    return language.starts_with("ar") || language == "he" || language == "iw";
}

/// Where a page begins in the text, and its name, which is fit to be one of a file.
struct PageStart {
    std::string name;
    std::size_t content;
};

/// The attribute "name" of a tag whose attributes begin the text, which then begins behind the tag. Others
/// may stand in front of it: each namespace that a stylesheet declares is one.
std::optional<std::string_view> TakeName(std::string_view& text) {
    std::optional<std::string_view> name;
    while (true) {
        const std::size_t end = text.find_first_of("=>");
        if (end == text.npos) return std::nullopt;
        const std::string_view attribute = Ascii::Trim(text.substr(0, end));
        const bool isTagEnd = text[end] == '>';
        text.remove_prefix(end + 1);
        if (isTagEnd) return attribute == "/" ? std::nullopt : name;  // with "/" nothing stands inside

        text = Ascii::TrimLeft(text);
        const bool isQuoted = text.starts_with('"') || text.starts_with('\'');
        const std::size_t close = isQuoted ? text.find(text.front(), 1) : text.npos;
        if (close == text.npos) return std::nullopt;
        if (attribute == "name") name = text.substr(1, close - 1);
        text.remove_prefix(close + 1);
    }
}

std::optional<PageStart> FindPage(std::string_view text, std::size_t from) {
    while ((from = text.find(kOpening, from)) != text.npos) {
        from += kOpening.size();
        std::string_view rest = text.substr(from);
        const std::optional<std::string_view> name = TakeName(rest);
        if (!name) continue;
        PageStart page{ValidUtf8(*name), text.size() - rest.size()};
        std::replace(page.name.begin(), page.name.end(), '/', '_');
        return page;
    }
    return std::nullopt;
}

/// A file that cannot be written costs a line in the log; the others are made. A stylesheet from outside may
/// have chosen the name, and the definition of the standard lies in the same folder.
void WritePage(const fs::path& file, std::string_view content) {
    const std::string name = file.filename().string();
    std::ofstream page;
    if (IsPlainFileName(name) && !name.ends_with(".bin2")) page.open(file.c_str(), std::ios::binary);
    if ((page << content).flush()) return;
    boost::system::error_code ignored;
    if (page.is_open()) fs::remove(file, ignored);  // the disk is full: no half pages
    ReportError(Here(), "Can't write to file: " + file.string());
}

}  // namespace

std::optional<std::string> MakeHelpText(const fs::path& stylesheetFile, const fs::path& schema,
                                        const char* webRoot) {
    const XmlGuard guard(schema.parent_path());
    ProblemLog problems;
    Document rules = Read(stylesheetFile);
    const Stylesheet stylesheet(rules ? xsltParseStylesheetDoc(rules.get()) : nullptr);
    if (!stylesheet) return std::nullopt;
    rules.release();  // now the stylesheet owns it
    const Document document = Read(schema);
    if (!document) return std::nullopt;

    const Preferences preferences = OnlyReading();
    const Context context(xsltNewTransformContext(stylesheet.get(), document.get()));
    if (!preferences || !context) throw std::bad_alloc();
    xsltSetCtxtSecurityPrefs(preferences.get(), context.get());
    xsltSetTransformErrorFunc(context.get(), &problems, ProblemLog::Add);
    const char* parameters[] = {"webroot", webRoot, nullptr};
    const Document result(xsltApplyStylesheetUser(stylesheet.get(), document.get(), parameters, nullptr,
                                                  nullptr, context.get()));
    if (!result) return std::nullopt;

    xmlChar* text = nullptr;
    int length = 0;
    const int status = xsltSaveResultToString(&text, &length, result.get(), stylesheet.get());
    const std::unique_ptr<xmlChar, xmlFreeFunc> owner(text, xmlFree);
    if (status < 0) throw ZOLT::Exception(Here(), "An error occurred while writing HTML file.");
    return std::string(reinterpret_cast<const char*>(text), static_cast<std::size_t>(length));
}

bool HasHelpPages(std::string_view text) {
    return FindPage(text, 0).has_value();
}

void WriteHelpPages(std::string_view text, const fs::path& folder, const std::string& language) {
    std::size_t end = 0;
    while (const std::optional<PageStart> start = FindPage(text, end)) {
        end = text.find(kClosing, start->content);
        if (end == text.npos) return;  // without its end it is no page
        std::string page(IsRightToLeft(language) ? kRightToLeftStart : kPageStart);
        page.append(text, start->content, end - start->content).append(kPageEnd);
        WritePage(folder / start->name, page);
    }
}

void AddHelpPages(std::string_view text, std::map<std::string, std::string>& pages) {
    std::size_t end = 0;
    while (const std::optional<PageStart> start = FindPage(text, end)) {
        end = text.find(kClosing, start->content);
        std::string page(kPageStart);
        if (end != text.npos) page.append(text, start->content, end - start->content);
        pages[start->name] = ValidUtf8(page.append(kPageEnd));
        if (end == text.npos) return;
    }
}

}  // namespace Zireru4
