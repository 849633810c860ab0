#pragma once
// The record sheet of a document, with its lines on a page of their own. Both are written together or not at all: a line that is
// refused is named, and chosen.

#include "ui/archives/fiche_archive.h"

namespace archives {

extern const FicheDef FICHE_ENTETE_DOCUMENT;
class LigneDocumentInlineGrid;

class EnteteDocumentDialog : public Fiche<FICHE_ENTETE_DOCUMENT> {
public:
    using Fiche::Fiche;

protected:
    wxWindow* creer_page(std::string_view cle, wxWindow* parent) override;
    void fiche_changee() override;
    bool parts_modifiees() const override;
    bool ecrire(BaseModel& entete, const std::vector<std::string>& colonnes) override;
    void ecrire_parts(BaseModel& entete) override;

private:
    LigneDocumentInlineGrid* lignes_ = nullptr;  // once their page was shown
};

}  // namespace archives
