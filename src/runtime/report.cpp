#include "runtime/report.h"

#include "runtime/log.h"

void ReportError(const SourceLocation& place, const std::string& text) {
    Log_Write("%s %s Line: %d: %s", place.file, place.revision, place.line, text.c_str());
}

void ReportAndThrow(const SourceLocation& place, const std::string& text) {
    ReportError(place, text);
    throw ZOLT::Exception(place, text);
}
