-- A change feed without a filter has each change checked for every listener of every shop, and is told of the rows that
-- other shops delete. These two had no column to filter by.
alter table public.pos_recipe_components add column user_id uuid default auth.uid();
alter table public.saved_order_items add column user_id uuid default auth.uid();

-- Whatever a register sends, or leaves out: the owner is the parent's. Arguments: column, table.
create function private.take_owner() returns trigger language plpgsql as $$
begin
  execute format('select user_id from public.%I where id = ($1).%I', tg_argv[1], tg_argv[0])
    into new.user_id using new;
  return new;
end
$$;
create trigger take_owner before insert or update of user_id, recipe_id on public.pos_recipe_components
  for each row execute function private.take_owner('recipe_id', 'pos_recipes');
create trigger take_owner before insert or update of user_id, saved_order_id on public.saved_order_items
  for each row execute function private.take_owner('saved_order_id', 'saved_orders');

-- Without triggers: "updated_at" must stay, or the lines would look newer than the edits that wait on a device.
alter table public.pos_recipe_components disable trigger user;
alter table public.saved_order_items disable trigger user;
update public.pos_recipe_components set user_id = parent.user_id from public.pos_recipes parent
where parent.id = recipe_id;
update public.saved_order_items set user_id = parent.user_id from public.saved_orders parent
where parent.id = saved_order_id;
alter table public.pos_recipe_components enable trigger user;
alter table public.saved_order_items enable trigger user;

alter table public.pos_recipe_components alter column user_id set not null;
alter table public.saved_order_items alter column user_id set not null;

-- A delete event carries the whole old row here, so that it passes a feed's filter.
alter table public.pos_variations replica identity full;
alter table public.clock_sessions replica identity full;
alter table public.shift_logs replica identity full;
alter table public.clock_event_sync_receipts replica identity full;
alter table public.menu_order_inquiries replica identity full;
alter table public.payment_items replica identity full;
alter table public.payment_parts replica identity full;
alter table public.pos_recipe_components replica identity full;
