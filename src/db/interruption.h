#pragma once
// While one lives, what its thread reads from any base can be ended by another thread: the statement that runs then fails, and
// every later one. MySQL finishes the statement that it began.

#include <stop_token>

class Interruption {
public:
    explicit Interruption(std::stop_token arret);
    ~Interruption();
    Interruption(const Interruption&) = delete;
    Interruption& operator=(const Interruption&) = delete;

    /// That of the calling thread; one that never asks when it has none.
    static const std::stop_token& du_fil();

private:
    const std::stop_token arret_;
    const Interruption* const avant_;
};
