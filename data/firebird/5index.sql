-- What this engine has in a way of its own, and what an old base may refuse: made last, one by one.

-- It reads an index in one direction only: lists show the latest first.
CREATE DESCENDING INDEX idx_entetes_type ON entetes_documents (type_document, id);
CREATE DESCENDING INDEX idx_entetes_liste ON entetes_documents (type_document, date_document, id);
CREATE DESCENDING INDEX idx_entetes_type_date ON entetes_documents (type_document, archive, date_document, statut);
CREATE DESCENDING INDEX idx_entetes_statut_date ON entetes_documents (type_document, statut, archive, date_document);
CREATE DESCENDING INDEX idx_entetes_tiers_date ON entetes_documents (tiers_type, tiers_id, date_document, sens, type_document, statut, deleted, total_ttc, montant_restant);
CREATE DESCENDING INDEX idx_entetes_date_document ON entetes_documents (date_document, id);
CREATE DESCENDING INDEX idx_mvt_stock_date ON mouvements_stock (date_mouvement, id);
CREATE DESCENDING INDEX idx_mvt_stock_article_date ON mouvements_stock (article_code, date_mouvement);
CREATE DESCENDING INDEX idx_mvt_stock_type_date ON mouvements_stock (type_mouvement, date_mouvement);
CREATE DESCENDING INDEX idx_mvt_stock_source_date ON mouvements_stock (depot_source_code, date_mouvement);
CREATE DESCENDING INDEX idx_mvt_stock_destination_date ON mouvements_stock (depot_destination_code, date_mouvement);
CREATE DESCENDING INDEX idx_reglements_date ON reglements (date_reglement, numero);
CREATE DESCENDING INDEX idx_reglements_type_date ON reglements (type_reglement, date_reglement);
CREATE DESCENDING INDEX idx_reglements_tiers_date ON reglements (tiers_type, tiers_id, date_reglement, sens, statut, montant);
CREATE DESCENDING INDEX idx_depenses_date_depense ON depenses (date_depense);
CREATE DESCENDING INDEX idx_sess_caisse_caisse_ouverture ON sessions_caisse (caisse_id, date_ouverture);
CREATE DESCENDING INDEX idx_sess_caisse_caisse_cloture ON sessions_caisse (caisse_id, statut, date_cloture);
CREATE DESCENDING INDEX idx_sess_caisse_ouverture ON sessions_caisse (date_ouverture);
CREATE DESCENDING INDEX idx_tickets_date ON tickets_pos (date_ticket, id);
-- What phones list: the latest sales and payments, by the moment they were written.
CREATE DESCENDING INDEX idx_entetes_creation ON entetes_documents COMPUTED BY (COALESCE(date_creation, date_document));
CREATE DESCENDING INDEX idx_reglements_creation ON reglements COMPUTED BY (COALESCE(date_creation, date_reglement));

-- Names, and what lists and totals ask for.
CREATE INDEX idx_entetes_restant ON entetes_documents (type_document, montant_restant, statut, deleted);
CREATE INDEX idx_entetes_tiers_nom ON entetes_documents (tiers_nom, numero);
CREATE INDEX idx_lignes_document ON lignes_documents (document_numero, numero_ligne);
CREATE INDEX idx_familles_libelle ON familles_articles (libelle);
CREATE INDEX idx_articles_designation ON articles (designation, code);
CREATE INDEX idx_articles_code_sans_casse ON articles COMPUTED BY (UPPER(code));
CREATE INDEX idx_clients_raison_sociale ON clients (raison_sociale);
CREATE INDEX idx_fournisseurs_raison_sociale ON fournisseurs (raison_sociale);
CREATE INDEX idx_reglements_tiers_nom ON reglements (tiers_nom);
-- The few payments that `modules/dettes.cpp` looks at, under its own condition.
CREATE INDEX idx_reglements_ouverts ON reglements COMPUTED BY (CASE WHEN statut <> 'AFFECTE' OR sens <> CASE tiers_type WHEN 'CLIENT' THEN 'ENCAISSEMENT' ELSE 'DECAISSEMENT' END AND COALESCE(montant_rendu, -1) <> montant THEN tiers_type END);
CREATE INDEX idx_tickets_client_nom ON tickets_pos (client_nom);
CREATE INDEX idx_employes_nom ON employes (nom);
CREATE INDEX idx_livraisons_livreur ON livraisons (livreur);

-- Each list of documents in the order of a column.
CREATE INDEX idx_entetes_par_total ON entetes_documents (type_document, archive, total_ttc, id);
CREATE INDEX idx_entetes_par_statut ON entetes_documents (type_document, archive, statut, id);

-- The columns in which documents, payments and tickets are searched: their texts stand closely together in a table, and a part of a
-- word is found among millions without reading whole rows.
CREATE VIRTUAL TABLE texte_entetes_documents (numero, tiers_nom, reference_externe, objet);
CREATE VIRTUAL TABLE texte_reglements (numero, type_reglement, sens, date_reglement, date_valeur, tiers_nom, reference_paiement);
CREATE VIRTUAL TABLE texte_tickets_pos (numero, client_nom, facture_numero);

-- Two stations can't open one register twice.
CREATE UNIQUE INDEX uq_sess_caisse_active ON sessions_caisse COMPUTED BY (CASE WHEN statut <> 'CLOTUREE' THEN caisse_id END);
