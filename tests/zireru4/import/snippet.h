#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include <boost/filesystem/path.hpp>

#include "runtime/files.h"
#include "runtime/log_file.h"
#include "runtime/temporary_directory.h"

/// A schema file of a test, in a folder of its own:
///
///     const SchemaSnippet fields(InSchema(R"(<xsd:simpleType name="WordsType">...</xsd:simpleType>)"));
///     ImportElementalFields(fields.File(), store);
class SchemaSnippet {
public:
    explicit SchemaSnippet(std::string_view document, const std::string& name = "snippet.xsd")
        : file_(folder_.GetPath() / name) {
        WriteWholeFile(file_, document);
    }

    const boost::filesystem::path& File() const { return file_; }

private:
    const TemporaryDirectory folder_;
    const boost::filesystem::path file_;
};

/// What reports say, without the place in the schema file behind it.
inline std::vector<std::string> WithoutPlaces(std::vector<std::string> reports) {
    for (std::string& report : reports) report.erase(std::min(report.rfind(" (/"), report.size()));
    return reports;
}

/// Puts the usual schema element around definitions; "f:", "c:" and "s:" stand for fields, composites and
/// sets.
inline std::string InSchema(std::string_view definitions) {
    return R"(<xsd:schema xmlns:xsd="http://www.w3.org/2001/XMLSchema" xmlns:f="urn:test:fields"
        xmlns:c="urn:test:composites" xmlns:s="urn:test:sets" xml:lang="en"
        targetNamespace="urn:huts:mtf:RARUVUZO:1.0:SOME_NAME">)" +
           std::string(definitions) + "</xsd:schema>";
}
