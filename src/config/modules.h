#pragma once

/// Parts of the software that a company switches on or off; `modules_optionnels` tells which are open on a base.
enum class Module { STOCK, FACTURATION, COMPTABILITE, PAIE_RH, CAISSE, PROJETS, POS, ABONNEMENTS };
