#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

/// What a file dialog shows for these extensions, "png", "jpg" …: cameras write IMG_0001.JPG, which only Windows takes for a jpg.
std::string motifs_fichiers(std::initializer_list<std::string_view> extensions);
