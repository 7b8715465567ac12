-- A line of a ticket is a use of its item, like a sale: the register then switches the item off in place of deleting
-- it, and the line keeps its name.
alter table public.saved_order_items
  drop constraint saved_order_items_item_id_fkey,
  drop constraint saved_order_items_variation_id_fkey,
  add constraint saved_order_items_item_id_fkey foreign key (item_id) references public.pos_items (id),
  add constraint saved_order_items_variation_id_fkey foreign key (variation_id) references public.pos_variations (id);
