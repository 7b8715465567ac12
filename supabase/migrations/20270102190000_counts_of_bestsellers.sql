-- A count sums up what has moved since it was typed. Without the time in the index it reads each sale there ever was.
create index on public.inventory_movements (variation_id, created_at);
drop index public.inventory_movements_variation_id_idx;
