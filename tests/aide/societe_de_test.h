#pragma once
// A new company on every engine: the whole schema with its first rows.

#include "aide/base_de_test.h"
#include "migrations/schema.h"

class SocieteDeTest : public SurChaqueMoteur {
protected:
    SocieteDeTest() { appliquer_schema(db); }
};
