#pragma once

/// What not everybody may know. A column says it once: in its `ModelDef`, or by its `Donnee` where a list or a report computes
/// it. Who may is asked in `services/droits/couts.h` and `salaires.h`.
enum class Reserve {
    AUCUNE,
    COUT,       // what goods cost, and what is earned on them
    PERSONNEL,  // who an employee is, and what he is paid
};
