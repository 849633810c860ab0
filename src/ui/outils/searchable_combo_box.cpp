#include "ui/outils/searchable_combo_box.h"

#include "base/textes.h"
#include "utils/langues.h"

#ifdef __WXGTK__
#include <gtk/gtk.h>
#endif

static const std::string SEPARATEUR = " — ";

SearchableComboBox::SearchableComboBox(wxWindow* parent, std::string_view indice, ui::Action action)
    : ComboBox(parent),
      action_(std::move(action)) {
    if (!indice.empty()) SetHint(en_wx(tr_libelle(indice)));
    Bind(wxEVT_COMBOBOX, [this](wxCommandEvent& e) {
        choisir(en_utf8(e.GetString()));
        e.Skip();
    });
    Bind(wxEVT_TEXT, [this](wxCommandEvent& e) {
        const bool vide = valeur().empty(), change = vide && !avant_.empty();
        avant_ = valeur();
        proposer();
        if (change && action_) action_();
        e.Skip();
    });
    installer();
}

void SearchableComboBox::set_items(const ui::Entrees& entrees) {
    entrees_ = entrees;
    remplir(entrees);
    mettre("");
    avant_.clear();
}

/// The label stays in the field, without its code.
void SearchableComboBox::choisir(const std::string& entree) {
    const auto separateur = entree.find(SEPARATEUR);
    avant_ = separateur == std::string::npos ? entree : entree.substr(separateur + SEPARATEUR.size());
    mettre(avant_);
    SetInsertionPointEnd();
    if (action_) action_();
}

#ifdef __WXGTK__

// The list of the box would take the keyboard from the one who types: GTK's completions show the matches under the
// field instead, from the same entries.

static std::string texte_de(GtkEntryCompletion* completions, GtkTreeModel* modele, GtkTreeIter* ligne) {
    gchar* lu = nullptr;
    gtk_tree_model_get(modele, ligne, gtk_entry_completion_get_text_column(completions), &lu, -1);
    const std::string texte = lu ? lu : "";
    g_free(lu);
    return texte;
}

static gboolean contient(GtkEntryCompletion* completions, const gchar* tape, GtkTreeIter* ligne, gpointer) {
    return plier(texte_de(completions, gtk_entry_completion_get_model(completions), ligne)).find(plier(tape)) !=
           std::string::npos;
}

void SearchableComboBox::installer() {
    auto* boite = GTK_COMBO_BOX(GetHandle());
    GtkEntryCompletion* completions = gtk_entry_completion_new();
    gtk_entry_completion_set_model(completions, gtk_combo_box_get_model(boite));
    gtk_entry_completion_set_text_column(completions, gtk_combo_box_get_entry_text_column(boite));
    gtk_entry_completion_set_match_func(completions, contient, nullptr, nullptr);
    const auto choisie =
        +[](GtkEntryCompletion* c, GtkTreeModel* modele, GtkTreeIter* ligne, SearchableComboBox* champ) -> gboolean {
        champ->choisir(texte_de(c, modele, ligne));
        return TRUE;
    };
    g_signal_connect(completions, "match-selected", G_CALLBACK(choisie), this);
    gtk_entry_set_completion(GTK_ENTRY(gtk_bin_get_child(GTK_BIN(boite))), completions);
    g_object_unref(completions);
}

void SearchableComboBox::proposer() {}

#else

void SearchableComboBox::installer() {}

void SearchableComboBox::proposer() {
    const std::string tape = valeur(), cherche = plier(tape);
    const long curseur = GetInsertionPoint();
    ui::Entrees retenues;
    for (const auto& entree : entrees_)
        if (plier(entree).find(cherche) != std::string::npos) retenues.push_back(entree);
    remplir(retenues);
    mettre(tape);
    tape.empty() || retenues.empty() ? Dismiss() : Popup();
    SetInsertionPoint(curseur);
}

#endif
