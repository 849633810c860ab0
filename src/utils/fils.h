#pragma once
// Background threads with a name. An error that ends one is written to the log, and the program goes on.

#include <functional>
#include <stop_token>
#include <string>
#include <thread>

/// Starts `travail` in a thread that is joined, after a stop request, when the returned object goes.
[[nodiscard]] std::jthread lancer_fil(std::string nom, std::function<void(std::stop_token)> travail);
