#pragma once
// Two stations that each wait for what the other holds stand still, and everybody behind them: on Firebird for seconds, again and
// again. All therefore hold the drawer first, then documents, goods and wallets. A debug build fails on a block that asks for the
// drawer with any of the others in hand, whatever its engine.

#include <string_view>

class OrdreDesPrises {
public:
    /// The open block holds rows of this table from now on.
    void prendre(std::string_view table);
    /// It runs this statement.
    void ecrire(std::string_view sql);

private:
    bool tiroir_ = false, suite_ = false;
};
