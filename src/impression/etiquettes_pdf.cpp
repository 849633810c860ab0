/*
 * Lays labels out on a grid, draws each into its box and saves the PDF. The constructor settles
 * everything first: the template overrides the options, then the sizes are fixed, then the grid is
 * computed from them, so a label too big for its page throws before anything is drawn or written.
 * Drawing then narrows from box to box: the cell of the grid, what the template's decoration
 * leaves of it, the lines and barcode stacked inside, the zones of a line. Heights count upwards
 * from the bottom of the page, so stacks start at the top and subtract.
 */
#include "impression/etiquettes_pdf.h"

#include "base/erreurs.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "impression/code_barres.h"

#include <cmath>

namespace {

constexpr double ECART = 2 * MM;  // between two labels of a sheet
constexpr ToilePdf::Couleur NOIR = "#000000";
// Texts shrunk to fit a label are raised back to this; those of a line are then shortened if they
// are still too wide.
constexpr double LISIBLE = 5;  // the smallest size

struct Boite {
    double x, y, largeur, hauteur;

    Boite reduite(double cote, double dessus) const { return {x + cote, y + dessus, largeur - 2 * cote, hauteur - 2 * dessus}; }
};

struct Grille {
    FormatPage page;
    double marge;
    int colonnes = 1, par_page = 1;
};

// N labels need only n - 1 gaps, hence one gap added to the room: 194 mm for labels of 40 mm gives
// 196 / 42, so 4. The 0.01 absorbs rounding where they fit exactly. It gives at least 1, which
// keeps the divisions by the grid valid and leaves a label that is too big to the check in
// disposer.
int tiennent(double place, double taille) {
    return std::max(1, static_cast<int>((place + ECART + 0.01) / (taille + ECART)));
}

class Etiquettes {
public:
    Etiquettes(OptionsEtiquettes options, std::optional<ModeleDocument> modele)
        : o_(std::move(options)),
          modele_(std::move(modele)),
          toile_("Étiquettes") {
        if (modele_) {
            // The template's size and kind of paper replace those of the options, so this must
            // come before the sizes are converted and the grid is computed.
            o_.largeur = modele_->largeur, o_.hauteur = modele_->hauteur;
            o_.etiqueteuse = !modele_->est_feuille();
            if (!modele_->logo.empty()) {
                logo_ = toile_.charger_image(fichiers::en_chemin(modele_->logo));
                if (!logo_) throw ErreurMetier(tr("Le logo « {chemin} » ne peut pas être lu.", {{"chemin", modele_->logo}}));
            }
            // A template always draws lines. Options that ask for the barcode alone get the
            // designation in the centre of the header and the price with tax in the centre of the
            // foot.
            if (!o_.complete) {
                o_.complete = true;
                o_.entete.zones[1] = {OptionsEtiquettes::LIBELLE};
                o_.pied.zones[1] = {OptionsEtiquettes::PRIX_TTC};
            }
            o_.position = modele_->disposition == 2 ? OptionsEtiquettes::APRES_PIED : OptionsEtiquettes::APRES_ENTETE;
            if (modele_->modele == "compact") o_.entete.corps = o_.corps.corps = o_.pied.corps = 6;
        }
        // Sizes under 5 mm, zero and negative ones included, count as 5 mm. disposer reads both
        // members, so they are set before it runs.
        largeur_ = std::max(o_.largeur, 5.0) * MM, hauteur_ = std::max(o_.hauteur, 5.0) * MM;
        grille_ = disposer();
    }

    int dessiner(const std::vector<ArticleEtiquette>& articles) {
        int nombre = 0;
        for (const auto& article : articles)
            for (int copie = 0; copie < std::max(article.copies, 1); ++copie) {
                // Cells fill from left to right, then downwards: with 4 columns, place 5 is the
                // second cell of the second row. Place 0 opens a page, which a label printer gets
                // for every label since par_page stays 1 there. An article with 0 copies still
                // gets one.
                const int place = nombre++ % grille_.par_page;
                if (place == 0) toile_.nouvelle_page(grille_.page);
                const int colonne = place % grille_.colonnes, rang = place / grille_.colonnes;
                const double x = grille_.marge + colonne * (largeur_ + ECART);
                const double y = grille_.page.hauteur - grille_.marge - rang * (hauteur_ + ECART) - hauteur_;
                dessiner(article, {x, y, largeur_, hauteur_});
            }
        // Without labels the document still gets a page, which says so, and the count stays 0.
        if (nombre == 0) {
            toile_.nouvelle_page(grille_.page);
            toile_.texte(grille_.page.largeur / 2, grille_.page.hauteur / 2, tr("Aucune étiquette à imprimer."),
                         {"Helvetica", 10, NOIR}, Alignement::CENTRE);
        }
        return nombre;
    }
    void enregistrer(const std::filesystem::path& chemin) { toile_.enregistrer(chemin); }

private:
    Grille disposer() const {
        Grille g{};
        if (o_.etiqueteuse) {
            g.marge = (modele_ ? modele_->marge : 1.5) * MM;
            g.page = {largeur_ + 2 * g.marge, hauteur_ + 2 * g.marge};
        } else {
            g.marge = (modele_ ? modele_->marge : 8) * MM;
            g.page = modele_ ? modele_->page() : ModeleDocument{.format = o_.format == "A5" ? "A5" : "A4"}.page();
            g.colonnes = tiennent(g.page.largeur - 2 * g.marge, largeur_);
            g.par_page = g.colonnes * tiennent(g.page.hauteur - 2 * g.marge, hauteur_);
            // The limit only lowers what fits: 10 on a sheet that holds 48 leaves the columns as
            // they are and stops after the tenth cell.
            if (o_.par_feuille > 0) g.par_page = std::min(g.par_page, o_.par_feuille);
        }
        if (largeur_ > g.page.largeur - 2 * g.marge + 0.01 || hauteur_ > g.page.hauteur - 2 * g.marge + 0.01)
            throw ErreurMetier(tr("Dimensions incorrectes"));
        return g;
    }

    void dessiner(const ArticleEtiquette& article, const Boite& boite) {
        if (modele_)
            dessiner_lignes(article, decorer(boite));
        else if (o_.complete)
            dessiner_lignes(article, boite);
        else
            dessiner_code(article.code_barre, boite.reduite(1 * MM, 1 * MM));
    }

    /// The style of the template, and what it leaves for the label.
    Boite decorer(const Boite& b) {
        // Any style without a branch of its own gets the frame; only "elegant" rounds its corners
        // and only "compact" has a 1 as third value of its contour.
        const ToilePdf::Couleur accent = modele_->accent();
        const std::string& style = modele_->modele;
        if (style == "moderne")
            toile_.boite(b.x, b.y, 1 * MM, b.hauteur, {.fond = accent});
        else if (style == "minimal")
            toile_.ligne(b.x, b.y + b.hauteur, b.x + b.largeur, b.y + b.hauteur, {1, accent});
        else
            toile_.boite(b.x, b.y, b.largeur, b.hauteur,
                         {.contour = {{1, accent, style == "compact" ? 1 : 0, 2}}, .rayon = style == "elegant" ? 2 * MM : 0});
        double pris = 0;
        if (logo_) {
            // The smaller scale wins, so the logo keeps its proportions within 35% of the width
            // and 18% of the height: at most 14 by 3.6 mm on a label of 40 by 20 mm. A disposition
            // of 0, 1 or 2 then puts it at the left, centre or right.
            const double echelle = std::min(0.35 * b.largeur / logo_->largeur, 0.18 * b.hauteur / logo_->hauteur);
            const double largeur = logo_->largeur * echelle, hauteur = logo_->hauteur * echelle;
            const double libre = b.largeur - largeur - 4 * MM;
            toile_.image(*logo_, b.x + 2 * MM + libre * modele_->disposition / 2, b.y + b.hauteur - 1 * MM - hauteur, largeur,
                         hauteur);
            pris = hauteur + 1 * MM;
        }
        return {b.x + 2 * MM, b.y + 1 * MM, b.largeur - 4 * MM, b.hauteur - pris - 2 * MM};
    }

    std::string texte(const ArticleEtiquette& a, const OptionsEtiquettes::Zone& zone) const {
        // Indexed by Source, so the order here must follow that of the enum; AUCUN gives the null
        // pointer, hence an empty text.
        const std::string* textes[] = {nullptr,    &a.code,    &a.designation,    &a.famille,   &a.prix_ttc,
                                       &a.prix_ht, &a.symbole, &a.prix_demi_gros, &a.prix_gros, &zone.valeur};
        const std::string* choisi = textes[zone.source];
        return choisi ? std::string(rogner(*choisi)) : "";
    }

    // Works in two passes, because the barcode takes the height that the lines leave and may stand
    // before them. The first pass collects the blocks and subtracts each line from the rest; the
    // second draws them from the top down. A line whose three texts are empty takes no height, and
    // the barcode gets at least 6 mm even where less is left.
    void dessiner_lignes(const ArticleEtiquette& article, const Boite& boite) {
        struct Bloc {
            const OptionsEtiquettes::Ligne* ligne;  // none for the barcode
            double hauteur;
            std::array<std::string, 3> textes = {};
        };
        std::vector<Bloc> blocs;
        double reste = boite.hauteur;
        const auto ajouter_code = [&](OptionsEtiquettes::Position position) {
            if (o_.position == position) blocs.push_back({nullptr, 0});
        };
        const auto ajouter = [&](const OptionsEtiquettes::Ligne& ligne) {
            Bloc bloc{&ligne, ligne.corps + 0.8 * MM};
            for (std::size_t i = 0; i < 3; ++i) bloc.textes[i] = texte(article, ligne.zones[i]);
            if (std::ranges::all_of(bloc.textes, &std::string::empty)) return;
            reste -= bloc.hauteur;
            blocs.push_back(std::move(bloc));
        };
        ajouter_code(OptionsEtiquettes::AVANT_ENTETE);
        ajouter(o_.entete);
        ajouter_code(OptionsEtiquettes::APRES_ENTETE);
        ajouter(o_.corps);
        ajouter(o_.pied);
        ajouter_code(OptionsEtiquettes::APRES_PIED);

        double y = boite.y + boite.hauteur;
        for (const Bloc& bloc : blocs) {
            const double hauteur = bloc.ligne ? bloc.hauteur : std::max(reste, 6 * MM);
            y -= hauteur;
            if (bloc.ligne)
                dessiner_zones(*bloc.ligne, bloc.textes, {boite.x, y, boite.largeur, hauteur});
            else
                dessiner_code(article.code_barre, Boite{boite.x, y, boite.largeur, hauteur}.reduite(1 * MM, 0));
        }
    }

    void dessiner_zones(const OptionsEtiquettes::Ligne& ligne, const std::array<std::string, 3>& textes, const Boite& boite) {
        const ToilePdf::Ecriture ecriture{resolve_font(ligne.famille, ligne.gras, ligne.italique), ligne.corps,
                                          modele_ ? modele_->couleur() : NOIR};
        // Centres the line in its block, then lifts the baseline a little for the letters that
        // reach below it.
        const double y = boite.y + std::max(0.0, (boite.hauteur - ligne.corps) / 2) + 0.15 * ligne.corps;
        const double place = boite.largeur - 2 * MM;
        const auto nombre = std::ranges::count_if(textes, [](const auto& t) { return !t.empty(); });
        const double cotes = toile_.largeur(textes[0], ecriture) + toile_.largeur(textes[2], ecriture);
        // Texts that don't stand side by side share the line.
        const bool seuls = nombre == 1 || (textes[1].empty() && cotes + 1 * MM <= place);
        // In a label 40 mm wide, 38 mm are to be shared: all of it for a text alone, or for a left
        // and a right one that fit together; 18.5 mm each when those two don't fit; about 12.2 mm
        // each as soon as a centre text has a neighbour.
        const double part = seuls ? place : place / (textes[1].empty() ? 2 : 3) - 0.5 * MM;
        for (std::size_t i = 0; i < 3; ++i) {
            if (textes[i].empty()) continue;
            // The anchor is the left end, the middle or the right end of the room. The index also
            // serves as the alignment, so the zones and Alignement must keep the same order.
            const double x = boite.x + 1 * MM + static_cast<double>(i) * place / 2;
            auto ajustee = toile_.ajuster(textes[i], ecriture, part);
            ajustee.corps = std::max(ajustee.corps, LISIBLE);
            // The extra 0.1 keeps a text that was just fitted to its part from being shortened by
            // rounding.
            toile_.texte(x, y, toile_.raccourcir(textes[i], ajustee, part + 0.1), ajustee, static_cast<Alignement>(i));
        }
    }

    /// The bars, and the code under them.
    void dessiner_code(const std::string& stocke, const Boite& boite) {
        const std::string code(rogner(stocke));
        if (code.empty() || boite.largeur <= 0 || boite.hauteur <= 0) return;
        const double bande = o_.afficher_code ? std::min(3 * MM, 0.3 * boite.hauteur) : 0;
        const double milieu = boite.x + boite.largeur / 2, bas = boite.y + bande, hauteur = boite.hauteur - bande;
        if (const auto barres = CodeBarres::coder(code, o_.type_code_barres)) {
            constexpr double MODULE = 0.33 * MM;
            constexpr int SILENCE = 10;  // the white that readers want on each side
            const int modules = barres->modules();
            // Modules shrink below 0.33 mm when the box is too narrow for the bars and their white
            // margins: 95 modules count as 115, so 30 mm gives about 0.26 mm. Centring the bars
            // then leaves the white on both sides.
            const double module = std::min(MODULE, boite.largeur / (modules + 2 * SILENCE));
            double x = milieu - modules * module / 2;
            for (std::size_t i = 0; i < barres->largeurs.size(); ++i) {
                const double largeur = (barres->largeurs[i] - '0') * module;
                // Widths are digits, in modules, that alternate from a bar on: even ones are
                // drawn, odd ones only move x.
                if (i % 2 == 0) toile_.boite(x, bas, largeur, hauteur, {.fond = NOIR});
                x += largeur;
            }
        } else {
            // A code that the chosen kind can't encode is written in place of the bars, cut to 24
            // characters.
            const ToilePdf::Ecriture ecriture{"Helvetica", 6, NOIR};
            toile_.texte(milieu, bas + hauteur / 2, premiers_caracteres(code, 24), ecriture, Alignement::CENTRE);
        }
        if (bande > 0) {
            const double corps = std::clamp(0.72 * bande, LISIBLE, 9.0);
            auto ecriture = toile_.ajuster(code, {"Helvetica", corps, NOIR}, boite.largeur);
            ecriture.corps = std::max(ecriture.corps, LISIBLE);
            toile_.texte(milieu, boite.y + std::max(0.0, (bande - corps) / 2), code, ecriture, Alignement::CENTRE);
        }
    }

    OptionsEtiquettes o_;
    std::optional<ModeleDocument> modele_;
    ToilePdf toile_;
    std::optional<ToilePdf::Image> logo_;
    double largeur_, hauteur_;
    Grille grille_;
};

}  // namespace

// The column is a sum, 1 for bold and 2 for italic, so both give 3. A family that isn't in the
// table falls back to the plain face, whatever the two flags say.
std::string_view resolve_font(std::string_view famille, bool gras, bool italique) {
    constexpr std::string_view POLICES[][4] = {{"Helvetica", "Helvetica-Bold", "Helvetica-Oblique", "Helvetica-BoldOblique"},
                                               {"Times-Roman", "Times-Bold", "Times-Italic", "Times-BoldItalic"},
                                               {"Courier", "Courier-Bold", "Courier-Oblique", "Courier-BoldOblique"}};
    for (const auto& police : POLICES)
        if (police[0] == famille) return police[(gras ? 1 : 0) + (italique ? 2 : 0)];
    return POLICES[0][0];
}

int generer_pdf_etiquettes(const std::filesystem::path& chemin, const std::vector<ArticleEtiquette>& articles,
                           const OptionsEtiquettes& options, std::optional<ModeleDocument> modele) {
    // The caller's template comes first, then the station's; with neither, the options stand as
    // given.
    if (!modele) modele = modeles_documents::reglage("ETIQUETTE");
    Etiquettes etiquettes(options, std::move(modele));
    const int nombre = etiquettes.dessiner(articles);
    etiquettes.enregistrer(chemin);
    return nombre;
}
