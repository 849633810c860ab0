ALTER TABLE mouvements_stock ADD fixe VARCHAR(20);
