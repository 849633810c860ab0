ALTER TABLE mouvements_stock ADD COLUMN fixe VARCHAR(20);
