-- What this engine has in a way of its own, and what an old base may refuse: made last, one by one.

CREATE INDEX IF NOT EXISTS idx_entetes_statut_date ON entetes_documents (type_document, statut, archive, date_document, date_echeance);
CREATE INDEX IF NOT EXISTS idx_entetes_restant ON entetes_documents (type_document, montant_restant, statut, deleted, archive, date_echeance, date_document, tiers_id, sens, tiers_type);

-- The dashboard and the reports add up a year, and the whole stock. What they read is in the index itself: no row is fetched.
CREATE INDEX IF NOT EXISTS idx_entetes_liste ON entetes_documents (type_document, date_document, id, statut, deleted, tiers_id, numero, total_net_ht, total_taxes, total_ttc, montant_regle, montant_restant, deja_facture);
CREATE INDEX IF NOT EXISTS idx_lignes_document ON lignes_documents (document_numero, numero_ligne, article_code, type_ligne, deleted, quantite_facturee, coefficient_stock, total_ligne_ht, total_ligne_ttc, ligne_parent_id);
CREATE INDEX IF NOT EXISTS idx_tickets_ventes ON tickets_pos (facture_numero, date_ticket, statut, client_code, total_ht, total_remise, total_taxes, total_ttc);
CREATE INDEX IF NOT EXISTS idx_lignes_tickets_ventes ON lignes_tickets_pos (ticket_id, article_code, quantite, coefficient_stock, total_ligne_ht, total_ligne_ttc);
CREATE INDEX IF NOT EXISTS idx_reglements_date ON reglements (date_reglement, numero, sens, statut, mode_paiement_code, montant);
CREATE INDEX IF NOT EXISTS idx_affectations_reglement ON affectations_reglements (reglement_numero, montant_affecte);
-- What the till sells, and what runs out: asked as soon as somebody has logged in.
CREATE INDEX IF NOT EXISTS idx_articles_vendus ON articles (est_actif, est_vendu, disponible_pos, famille_code, image_principale);
CREATE INDEX IF NOT EXISTS idx_articles_surveilles ON articles (suivi_stock, est_actif, type_article, stock_mini, famille_code, code, designation);
CREATE INDEX IF NOT EXISTS idx_articles_code_famille ON articles (code, famille_code);
CREATE INDEX IF NOT EXISTS idx_articles_code_sans_casse ON articles (code COLLATE NOCASE);
CREATE INDEX IF NOT EXISTS idx_stocks_article ON stocks (article_code, quantite_reelle, quantite_reservee, quantite_commandee, valeur_stock, prix_moyen_pondere);
-- Purchases alone, for `services/stock/regularisation_pmp.cpp`, under its own condition.
CREATE INDEX IF NOT EXISTS idx_mvt_achats ON mouvements_stock (article_code, date_mouvement, quantite, valeur_totale_ht, type_mouvement, sens, document_numero, stock_avant, stock_apres) WHERE type_mouvement IN ('MVT_ENTREE', 'FACTURE_ACHAT', 'ACHAT', 'BON_RECEPTION', 'AUTRE_ENTREE') AND sens = 'ENTREE' AND valeur_totale_ht > 0;
-- The few payments that `modules/dettes.cpp` looks at, under its own condition.
CREATE INDEX IF NOT EXISTS idx_reglements_ouverts ON reglements (tiers_type, tiers_id, sens, statut, montant, montant_disponible, montant_rendu, numero) WHERE statut <> 'AFFECTE' OR sens <> CASE tiers_type WHEN 'CLIENT' THEN 'ENCAISSEMENT' ELSE 'DECAISSEMENT' END AND COALESCE(montant_rendu, -1) <> montant;
-- The few tickets whose money is no longer theirs, for `services/reglements/tresorerie_service.cpp`.
CREATE INDEX IF NOT EXISTS idx_tickets_sans_argent ON tickets_pos (statut) WHERE statut <> 'VALIDE' OR facture_numero IS NOT NULL;
-- The few orders that still await something, for `services/documents/provenance.cpp`.
CREATE INDEX IF NOT EXISTS idx_commandes_ouvertes ON entetes_documents (tiers_type, tiers_id, type_document, date_document) WHERE type_document IN ('BON_COMMANDE_CLI', 'BON_COMMANDE_FOU') AND statut NOT IN ('ANNULE', 'TRANSFORME', 'LIVRE') AND deleted = 0 AND archive = 0;

-- Each list of documents, and of payments, in the order of a column.
CREATE INDEX IF NOT EXISTS idx_entetes_par_tiers ON entetes_documents (type_document, archive, tiers_nom COLLATE humain);
CREATE INDEX IF NOT EXISTS idx_entetes_par_total ON entetes_documents (type_document, archive, total_ttc);
CREATE INDEX IF NOT EXISTS idx_entetes_par_regle ON entetes_documents (type_document, archive, montant_regle);
CREATE INDEX IF NOT EXISTS idx_entetes_par_restant ON entetes_documents (type_document, archive, montant_restant);
CREATE INDEX IF NOT EXISTS idx_entetes_par_statut ON entetes_documents (type_document, archive, statut);
CREATE INDEX IF NOT EXISTS idx_reglements_par_date ON reglements (sens, date_reglement, numero, statut, type_reglement, mode_paiement_code);
CREATE INDEX IF NOT EXISTS idx_reglements_par_statut ON reglements (sens, statut);
CREATE INDEX IF NOT EXISTS idx_reglements_par_type ON reglements (sens, type_reglement);
CREATE INDEX IF NOT EXISTS idx_reglements_par_montant ON reglements (sens, montant);

-- What phones list: the latest sales and payments, by the moment they were written.
CREATE INDEX IF NOT EXISTS idx_entetes_creation ON entetes_documents (type_document, COALESCE(date_creation, date_document));
CREATE INDEX IF NOT EXISTS idx_reglements_creation ON reglements (COALESCE(date_creation, date_reglement));

-- Names in the order of a dictionary, which lists ask for.
CREATE INDEX IF NOT EXISTS idx_entetes_tiers_nom ON entetes_documents (tiers_nom COLLATE humain, numero);
CREATE INDEX IF NOT EXISTS idx_familles_libelle ON familles_articles (libelle COLLATE humain);
CREATE INDEX IF NOT EXISTS idx_articles_designation ON articles (designation COLLATE humain, code);
CREATE INDEX IF NOT EXISTS idx_clients_raison_sociale ON clients (raison_sociale COLLATE humain);
CREATE INDEX IF NOT EXISTS idx_fournisseurs_raison_sociale ON fournisseurs (raison_sociale COLLATE humain);
CREATE INDEX IF NOT EXISTS idx_reglements_tiers_nom ON reglements (tiers_nom COLLATE humain);
CREATE INDEX IF NOT EXISTS idx_tickets_client_nom ON tickets_pos (client_nom COLLATE humain);
CREATE INDEX IF NOT EXISTS idx_employes_nom ON employes (nom COLLATE humain);
CREATE INDEX IF NOT EXISTS idx_livraisons_livreur ON livraisons (livreur COLLATE humain);

-- Two stations can't open one register twice.
CREATE UNIQUE INDEX IF NOT EXISTS uq_sess_caisse_active ON sessions_caisse (CASE WHEN statut <> 'CLOTUREE' THEN caisse_id END);

-- Indexes of texts, by groups of three letters without case or accents: a part of a word is found among millions of rows. Triggers that the
-- program adds keep them, and whoever brings a base up to date joins their pieces. Each is named after its table.
CREATE VIRTUAL TABLE texte_articles USING fts5 (code, code_barre, designation, designation_courte, description, reference_fournisseur, famille_code, content='articles', content_rowid='id', tokenize='trigramme', prefix='1 2', columnsize=0);
CREATE VIRTUAL TABLE texte_entetes_documents USING fts5 (numero, tiers_nom, reference_externe, objet, content='entetes_documents', content_rowid='id', tokenize='trigramme', prefix='1 2', columnsize=0);
CREATE VIRTUAL TABLE texte_mouvements_stock USING fts5 (numero, lot_numero, motif, content='mouvements_stock', content_rowid='id', tokenize='trigramme', prefix='1 2', columnsize=0);
CREATE VIRTUAL TABLE texte_reglements USING fts5 (numero, type_reglement, sens, date_reglement, date_valeur, tiers_nom, reference_paiement, content='reglements', content_rowid='id', tokenize='trigramme', prefix='1 2', columnsize=0);
CREATE VIRTUAL TABLE texte_tickets_pos USING fts5 (numero, client_nom, facture_numero, content='tickets_pos', content_rowid='id', tokenize='trigramme', prefix='1 2', columnsize=0);
