#pragma once

#include "legacy/catalogue/mission/records.h"

/// The catalogue that README.md describes.
Legacy::Mission::File SampleCatalogue();
