#include "impression/tableur.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "impression/sortie.h"

#include <xlsxwriter.h>
#include <clocale>
#include <cmath>
#include <optional>
#include <utility>

namespace fs = std::filesystem;

namespace {

constexpr std::size_t TITRE_MAX = 31, TEXTE_MAX = 32767, LARGEUR_MIN = 10, LARGEUR_MAX = 60;

/// What the format accepts as the name of a sheet: without []:*?/\ and with no apostrophe at its ends.
std::string nom_de_feuille(std::string_view titre) {
    std::string nom{titre};
    for (char& c : nom)
        if (std::string_view("[]:*?/\\").find(c) != std::string_view::npos) c = '-';
    nom = premiers_caracteres(rogner(nom), TITRE_MAX);
    const auto debut = nom.find_first_not_of('\'');
    if (debut == std::string::npos) return "Export";
    return nom.substr(debut, nom.find_last_not_of('\'') - debut + 1);
}

/// The library writes numbers through the C locale, to which a desktop may have given a decimal comma.
class PointDecimal {
public:
#ifdef _WIN32
    PointDecimal() : mode_(_configthreadlocale(_ENABLE_PER_THREAD_LOCALE)), avant_(std::setlocale(LC_NUMERIC, nullptr)) {
        std::setlocale(LC_NUMERIC, "C");
    }
    ~PointDecimal() {
        std::setlocale(LC_NUMERIC, avant_.c_str());
        _configthreadlocale(mode_);
    }

private:
    const int mode_;
    const std::string avant_;
#else
    PointDecimal() {
        static const locale_t C = newlocale(LC_NUMERIC_MASK, "C", nullptr);
        avant_ = uselocale(C);
    }
    ~PointDecimal() {
        uselocale(avant_);
    }

private:
    locale_t avant_;
#endif
};

}  // namespace

struct Tableur::Feuille {
    std::optional<fichiers::DossierTemporaire> dossier;
    lxw_workbook* classeur = nullptr;
    lxw_worksheet* feuille = nullptr;
    std::vector<std::size_t> largeurs;
    lxw_row_t lignes = 0;

    ~Feuille() {
        if (classeur) workbook_close(classeur);
    }

    void texte(lxw_col_t colonne, std::string_view contenu, lxw_format* format = nullptr) {
        const auto longueur = nb_caracteres(contenu);
        largeurs[colonne] = std::max(largeurs[colonne], longueur);
        const std::string ecrit{longueur > TEXTE_MAX ? premiers_caracteres(contenu, TEXTE_MAX) : contenu};
        worksheet_write_string(feuille, lignes, colonne, ecrit.c_str(), format);
    }
};

Tableur::Tableur(const std::vector<std::string>& entetes, std::string_view titre) : feuille_(std::make_unique<Feuille>()) {
    auto& f = *feuille_;
    try {
        f.dossier.emplace("vnl_tableur_");
    } catch (const fs::filesystem_error& e) {
        refuser_sortie(e.code().message());
    }
    std::string travail = fichiers::en_texte(*f.dossier / "");
    lxw_workbook_options options{};
    options.constant_memory = LXW_TRUE;
    options.tmpdir = travail.data();
    f.classeur = workbook_new_opt((travail + "x.xlsx").c_str(), &options);
    f.feuille = f.classeur ? workbook_add_worksheet(f.classeur, nom_de_feuille(titre).c_str()) : nullptr;
    if (!f.feuille) refuser_sortie(travail);

    lxw_format* entete = workbook_add_format(f.classeur);
    format_set_bold(entete);
    format_set_font_color(entete, 0xFFFFFF);
    format_set_bg_color(entete, 0x4472C4);
    format_set_align(entete, LXW_ALIGN_CENTER);
    format_set_align(entete, LXW_ALIGN_VERTICAL_CENTER);
    f.largeurs.resize(entetes.size());
    for (std::size_t i = 0; i < entetes.size(); ++i) f.texte(static_cast<lxw_col_t>(i), entetes[i], entete);
    worksheet_freeze_panes(f.feuille, 1, 0);
}

Tableur::~Tableur() = default;

void Tableur::ligne(const std::vector<Value>& valeurs) {
    auto& f = *feuille_;
    const PointDecimal point;
    ++f.lignes;
    for (std::size_t i = 0; i < std::min(valeurs.size(), f.largeurs.size()); ++i) {
        const auto colonne = static_cast<lxw_col_t>(i);
        const Value& v = valeurs[i];
        if (v.est_texte())
            f.texte(colonne, v.vue());
        else if (v.est_nombre() && std::isfinite(v.reel())) {
            f.largeurs[i] = std::max(f.largeurs[i], v.texte().size());
            worksheet_write_number(f.feuille, f.lignes, colonne, v.reel(), nullptr);
        }
    }
}

std::size_t Tableur::nb_lignes() const {
    return feuille_->lignes;
}

void Tableur::enregistrer(const fs::path& chemin) {
    auto& f = *feuille_;
    const PointDecimal point;
    for (std::size_t i = 0; i < f.largeurs.size(); ++i) {
        const auto colonne = static_cast<lxw_col_t>(i);
        const auto largeur = std::clamp(f.largeurs[i] + 2, LARGEUR_MIN, LARGEUR_MAX);
        worksheet_set_column(f.feuille, colonne, colonne, static_cast<double>(largeur), nullptr);
    }
    const lxw_error erreur = workbook_close(std::exchange(f.classeur, nullptr));
    if (erreur != LXW_NO_ERROR) refuser_sortie(lxw_strerror(erreur));
    ecrire_sortie(chemin, fichiers::lire(*f.dossier / "x.xlsx").value());
}

void write_excel_file(const fs::path& chemin, const std::vector<std::string>& entetes,
                      const std::vector<std::vector<Value>>& lignes, std::string_view titre) {
    Tableur tableur(entetes, titre);
    for (const auto& ligne : lignes) tableur.ligne(ligne);
    tableur.enregistrer(chemin);
}
