#pragma once
// The place of one file of a record on screen: a photo as a thumbnail, a document as a line. They show a path, and tell what
// the user asks for; whoever owns them stores or removes the file, then shows the new one.

#include "ui/outils/widgets.h"

#include <filesystem>
#include <optional>

using Fichier = std::optional<std::filesystem::path>;

class EmplacementImage : public ui::Panel {
public:
    struct Actions {
        ui::Action choisir = {}, retirer = {};  // without them there are no buttons
        ui::Action si_vide = {};                // a click where there is no photo
        const char* indice = "";                // the tooltip of that place
    };
    /// `cote` of the square, in pixels at 100 %.
    EmplacementImage(wxWindow* parent, std::string_view libelle, int cote, Actions actions);
    void montrer(const Fichier& fichier);

private:
    void cliquer();

    const Actions actions_;
    const int cote_;
    Fichier fichier_;
    bool lisible_ = false;
    ui::Panel* cadre_;
    wxBitmap image_;
    const char* vide_ = "";  // what stands there without a picture
    ui::Button* retirer_ = nullptr;
};

class EmplacementDocument : public ui::Panel {
public:
    EmplacementDocument(wxWindow* parent, std::string_view libelle, ui::Action choisir, ui::Action retirer);
    void montrer(const Fichier& fichier);

private:
    void ouvrir();

    Fichier fichier_;
    ui::StaticText* nom_;
    ui::Button *ouvrir_, *retirer_;
};
