-- Indexes on columns that an upgrade adds, and those that an old base may refuse: created last, one by one.

CREATE INDEX idx_audit_cible ON audit_log (table_cible, enregistrement_id);
CREATE INDEX idx_lignes_parent ON lignes_documents (ligne_parent_id);
CREATE INDEX idx_entetes_projet ON entetes_documents (projet_code);
CREATE INDEX idx_entetes_total ON entetes_documents (total_ttc);
CREATE INDEX idx_depenses_projet ON depenses (projet_code);
CREATE INDEX idx_reglements_projet ON reglements (projet_code);
CREATE INDEX idx_mvt_stock_projet ON mouvements_stock (projet_code);
CREATE INDEX idx_mvt_caisse_reglement ON mouvements_caisse (reglement_numero);
CREATE INDEX idx_mvt_caisse_depense ON mouvements_caisse (depense_numero);
CREATE INDEX idx_cond_articles_code_barre ON conditionnements_articles (code_barre);

-- Each list of documents in the order of a column.
CREATE INDEX idx_entetes_par_numero ON entetes_documents (type_document, archive, numero);
CREATE INDEX idx_entetes_par_total ON entetes_documents (type_document, archive, total_ttc, id);
CREATE INDEX idx_entetes_par_statut ON entetes_documents (type_document, archive, statut, id);

-- Two stations can't open one register twice.
CREATE UNIQUE INDEX uq_sess_caisse_active ON sessions_caisse COMPUTED BY (CASE WHEN statut <> 'CLOTUREE' THEN caisse_id END);
