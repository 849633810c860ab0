#pragma once
// Offers the setup wizard to whoever opens a base that was never set up.

class FenetrePrincipale;

/// Nothing happens where it is not needed, or was refused for good.
void inviter_a_configurer(FenetrePrincipale& fenetre);
