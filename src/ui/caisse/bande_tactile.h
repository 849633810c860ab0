#pragma once
// Choices side by side, one of them taken, that slide under the finger when they are many.

#include "ui/caisse/tactile.h"

class BandeTactile : public tactile::Controle {
public:
    BandeTactile(wxWindow* parent, std::vector<std::string> choix, std::function<void(int)> action);

    void choisir(int i);

private:
    void dessiner(vn_theme::Contexte& p) override;
    void presser(const wxMouseEvent& e) override;
    void agir() override;
    int pas() const { return FromDIP(LARGEUR + ECART); }

    static constexpr int LARGEUR = 150, ECART = 6;
    const std::vector<std::string> choix_;
    const std::function<void(int)> action_;
    int choisi_ = 0, vise_ = -1;
    tactile::Glissement glissement_;
};
