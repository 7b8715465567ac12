-- An import that replaces the catalog stores its items switched off. An old item with the name of a new one then takes
-- over what that says, and stays the same item: its taxes, options, recipes, costs, sales and open tickets go on. All
-- other items change places with the new ones. No till ever has both, or none.
--
-- 10,000 items take 3 to 7 seconds. A slower project would end that after 8.
create or replace function public.replace_items(p_old_ids uuid[], p_new_ids uuid[], p_run uuid default null) returns void
language plpgsql set search_path = public, pg_temp set statement_timeout = '20s' as $$
declare
  -- The two of a pair have the same place.
  old_items uuid[];
  new_items uuid[];
  old_variations uuid[];
  new_variations uuid[];
begin
  perform private.caller();
  perform private.go_on_with_import(p_run);
  -- Sent again, since its answer was lost: all is done.
  if not exists (select from pos_items where id = any(p_new_ids) and not is_active) then
    return;
  end if;
  -- In the order in which sales and forms take them: otherwise one could wait for the other for good.
  perform from pos_items where id = any(p_old_ids) order by id for no key update;
  perform from pos_variations where item_id = any(p_old_ids) order by id for no key update;

  -- Where several have one name, a barcode tells which is which, or else the category.
  with goods as (
    select item.id, is_old, lower(btrim(item.name)) as name, category_id,
      least(item.barcode, min(variation.barcode)) as barcode
    from (select unnest(p_old_ids), true union all select unnest(p_new_ids), false) given (id, is_old)
    join pos_items item on item.id = given.id and item.is_active = is_old
    left join pos_variations variation on item_id = item.id and variation.is_active
    group by item.id, is_old
  ), traits as (
    select id, is_old, name, rank, trait,
      row_number() over (partition by is_old, name, rank, trait order by id) as turn
    from goods cross join lateral (values (1, barcode), (2, category_id::text), (3, '')) own (rank, trait)
    where trait is not null
  ), matches as (
    select distinct on (fresh.id) old.id as old_id, fresh.id as new_id, rank
    from traits old join traits fresh using (name, rank, trait, turn)
    where old.is_old and not fresh.is_old
    order by fresh.id, rank
  ), pairs as (
    select distinct on (old_id) old_id, new_id from matches order by old_id, rank
  )
  select array_agg(old_id), array_agg(new_id) into old_items, new_items from pairs;

  update pos_items set is_active = false, updated_at = now()
  where id in (select unnest(p_old_ids) except select unnest(old_items));
  update pos_items set is_active = true, updated_at = now()
  where id in (select unnest(p_new_ids) except select unnest(new_items));

  update pos_items old
  set name = fresh.name, price = fresh.price, barcode = fresh.barcode, stock_quantity = fresh.stock_quantity,
    track_stock = fresh.track_stock, description = coalesce(fresh.description, old.description), updated_at = now()
  from unnest(old_items, new_items) pair (old_id, new_id) join pos_items fresh on fresh.id = new_id
  where old.id = old_id;
  -- A price list leaves these out. Each is checked when it is written, which would take a second for 10,000 items.
  update pos_items old set category_id = fresh.category_id
  from unnest(old_items, new_items) pair (old_id, new_id) join pos_items fresh on fresh.id = new_id
  where old.id = old_id and fresh.category_id is not null and fresh.category_id is distinct from old.category_id;
  update pos_items old set department_id = fresh.department_id
  from unnest(old_items, new_items) pair (old_id, new_id) join pos_items fresh on fresh.id = new_id
  where old.id = old_id and fresh.department_id is not null and fresh.department_id is distinct from old.department_id;

  with variations as (
    select variation.id, is_old, old_id, lower(btrim(name)) as name,
      row_number() over (partition by item_id, lower(btrim(name)) order by is_active desc, created_at, variation.id) as turn
    from unnest(old_items, new_items) pair (old_id, new_id)
    cross join lateral (values (old_id, true), (new_id, false)) item (id, is_old)
    join pos_variations variation on item_id = item.id
  )
  select array_agg(old.id), array_agg(fresh.id) into old_variations, new_variations
  from variations old join variations fresh using (old_id, name, turn)
  where old.is_old and not fresh.is_old;

  update pos_variations old
  set name = fresh.name, price = fresh.price, barcode = fresh.barcode, stock_quantity = fresh.stock_quantity,
    track_stock = fresh.track_stock, is_default = fresh.is_default, is_active = true, created_at = fresh.created_at,
    updated_at = now()
  from unnest(old_variations, new_variations) pair (old_id, new_id) join pos_variations fresh on fresh.id = new_id
  where old.id = old_id;
  update pos_variations set is_active = false, updated_at = now()
  where is_active and item_id = any(old_items) and id not in (select unnest(old_variations));
  update pos_variations added set item_id = old_id
  from unnest(old_items, new_items) pair (old_id, new_id)
  where item_id = new_id and id not in (select unnest(new_variations));
  -- Nobody has switched these off, and nobody should switch them on.
  delete from pos_items where id = any(new_items);
end
$$;
