-- An import that replaces the catalog stores its new items switched off. Here they change places with those that the
-- file leaves out. The items that stay take over the cells that are given, and keep the rest; an empty barcode takes the
-- old one away. All in one step: no till ever has both lists, or none.
--
-- Sent again, it changes nothing more: the stock of a file is a count, and each import makes one.
--
-- 10,000 items take 1 to 3 seconds. A slower project would end that after 8.
drop function public.replace_items(uuid[], uuid[], uuid);
create function public.replace_items(
  p_old_ids uuid[],
  p_new_ids uuid[],
  p_run uuid default null,
  p_items jsonb default '[]',
  p_variations jsonb default '[]'
) returns void
language plpgsql set search_path = public, pg_temp set statement_timeout = '20s' as $$
declare
  item_ids uuid[] := array(select id from jsonb_populate_recordset(null::pos_items, p_items));
  variation_ids uuid[] := array(select id from jsonb_populate_recordset(null::pos_variations, p_variations));
begin
  perform private.caller();
  perform private.go_on_with_import(p_run);
  -- In the order in which sales and forms take them: otherwise one could wait for the other for good.
  perform from pos_items where id = any(p_old_ids || p_new_ids || item_ids) order by id for no key update;
  perform from pos_variations where id = any(variation_ids) order by id for no key update;

  update pos_items set is_active = false where id = any(p_old_ids);
  update pos_items set is_active = true where id = any(p_new_ids);

  update pos_items stored
  set name = coalesce(given.name, stored.name), price = coalesce(given.price, stored.price),
    description = coalesce(given.description, stored.description),
    barcode = nullif(coalesce(given.barcode, stored.barcode), ''),
    track_stock = coalesce(given.track_stock, stored.track_stock)
  from jsonb_populate_recordset(null::pos_items, p_items) given where given.id = stored.id;
  -- Each of these is checked when it is written, which would take a second for 10,000 items.
  update pos_items stored
  set category_id = coalesce(given.category_id, stored.category_id),
    department_id = coalesce(given.department_id, stored.department_id)
  from jsonb_populate_recordset(null::pos_items, p_items) given
  where given.id = stored.id and num_nonnulls(given.category_id, given.department_id) > 0;

  update pos_variations stored
  set name = coalesce(given.name, stored.name), price = coalesce(given.price, stored.price),
    barcode = nullif(coalesce(given.barcode, stored.barcode), ''),
    track_stock = coalesce(given.track_stock, stored.track_stock),
    is_default = coalesce(given.is_default, stored.is_default),
    is_active = coalesce(given.is_active, stored.is_active)
  from jsonb_populate_recordset(null::pos_variations, p_variations) given where given.id = stored.id;
  perform record_inventory_movement(
    id, 'recount', 0, md5(concat(p_run, id))::uuid, p_location_id => location_id, p_counted => counted
  )
  from (
    select variation.id, variation.location_id, given.stock_quantity as counted
    from jsonb_populate_recordset(null::pos_variations, p_variations) given
    join pos_variations variation on variation.id = given.id and variation.track_stock
    join pos_items item on item.id = variation.item_id and item.track_stock
    where given.stock_quantity is not null order by variation.id
  ) counts;
end
$$;
grant execute on function public.replace_items to authenticated;
