-- A count of the stock holds for the moment in which it was typed, whenever it arrives. What moved before that moment is
-- in it, also when it is heard of later: it then changes how far the count was off, and not the stock.

-- What somebody found. "quantity_delta" is by how much the ledger was off then.
alter table public.inventory_movements add column counted integer;
create index on public.inventory_movements (variation_id, created_at) where counted is not null;

-- The one way in which a sale, a receipt or a count changes stock, once per movement. "p_occurred_at" is by the device's
-- clock, as the times of its edits are; "p_happened_at" is the same moment by the backend's.
drop function public.record_inventory_movement;
create function public.record_inventory_movement(
  p_variation_id uuid,
  p_movement_type text,
  p_quantity_delta numeric,
  p_client_movement_id uuid,
  p_location_id uuid default null,
  p_reference_type text default null,
  p_reference_id text default null,
  p_actor_type text default 'system',
  p_actor_team_member_id uuid default null,
  p_allow_negative boolean default false,
  p_occurred_at timestamptz default null,
  p_happened_at timestamptz default null,
  p_counted integer default null
) returns jsonb
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller();
  happened timestamptz := least(now(), coalesce(p_happened_at, p_occurred_at));
  delta numeric := p_quantity_delta;
  moved_since numeric;
  stock integer;
  is_applied boolean := false;
  is_duplicate boolean;
begin
  -- One after the other, so that each finds what the others have booked.
  perform from pos_variations where id = p_variation_id and user_id = owner for no key update;
  if p_counted is not null then
    select coalesce(sum(quantity_delta), 0) into moved_since from inventory_movements
    where variation_id = p_variation_id and user_id = owner and created_at > happened
      and movement_type <> 'opening_balance';
    delta := p_counted + moved_since - private.ledger_sum(p_variation_id, owner);
  end if;

  insert into inventory_movements (
    id, variation_id, item_id, quantity_delta, movement_type, reference_type, reference_id, location_id, user_id,
    actor_type, actor_team_member_id, allow_negative, created_at, counted
  ) values (
    p_client_movement_id, p_variation_id,
    (select item_id from pos_variations where id = p_variation_id and user_id = owner),
    delta, p_movement_type, p_reference_type, p_reference_id, p_location_id, owner,
    coalesce(p_actor_type, 'system'), p_actor_team_member_id, coalesce(p_allow_negative, false), happened, p_counted
  ) on conflict do nothing;
  is_duplicate := not found;

  if not is_duplicate then
    update inventory_movements set quantity_delta = quantity_delta - delta
    where id = (
      select id from inventory_movements
      where variation_id = p_variation_id and user_id = owner and counted is not null and created_at > happened
      order by created_at, id limit 1
    );
    if not found then
      perform set_config('private.stock_booked', 'on', true);
      update pos_variations variation
      set stock_quantity = greatest(0, trunc(coalesce(p_counted + moved_since, variation.stock_quantity + delta))),
        -- Just after the sale, so that an edit made later on the same device stays newer. It must move a little in any
        -- case: left alone, it would be set to now.
        updated_at = greatest(
          variation.updated_at + interval '1 microsecond',
          least(now(), p_occurred_at + interval '1 millisecond')
        )
      from pos_items item
      where variation.id = p_variation_id and variation.user_id = owner and variation.track_stock
        and item.id = variation.item_id and item.user_id = owner and item.track_stock;
      is_applied := found;
      perform set_config('private.stock_booked', 'off', true);
    end if;
  end if;

  select stock_quantity into stock from pos_variations where id = p_variation_id and user_id = owner;
  return jsonb_build_object('applied', is_applied, 'duplicate', is_duplicate, 'stock_quantity', stock);
end
$$;
grant execute on function public.record_inventory_movement to authenticated;

-- The goods never left, so that a count made meanwhile has found them.
create or replace function private.return_goods(movement public.inventory_movements) returns void language sql as $$
  select public.record_inventory_movement(
    p_variation_id => movement.variation_id,
    p_movement_type => 'sale_reversal',
    p_quantity_delta => -movement.quantity_delta,
    p_client_movement_id => private.uuid_of('counter:' || movement.id),
    p_location_id => movement.location_id,
    p_reference_type => 'sale',
    p_reference_id => movement.reference_id,
    p_happened_at => movement.created_at
  )
$$;

create or replace function public.adjust_variation_stock_and_log(
  p_variation_id uuid,
  p_new_stock_quantity numeric,
  p_user_id uuid,
  p_adjustment_type text,
  p_adjustment_amount numeric,
  p_previous_stock numeric,
  p_notes text default null
) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller(p_user_id);
  stock integer := greatest(0, trunc(p_new_stock_quantity));
  variation pos_variations;
begin
  select * into variation from pos_variations where id = p_variation_id and user_id = owner for no key update;
  if not found then
    raise exception 'Variation not found' using errcode = 'no_data_found';
  end if;
  insert into inventory_movements (
    variation_id, item_id, quantity_delta, movement_type, location_id, user_id, notes, counted
  ) values (
    variation.id, variation.item_id, stock - private.ledger_sum(variation.id, owner), p_adjustment_type,
    variation.location_id, owner, p_notes, stock
  );
  perform set_config('private.stock_booked', 'on', true);
  update pos_variations set stock_quantity = stock where id = variation.id;
  perform set_config('private.stock_booked', 'off', true);
end
$$;

-- An edit that was made offline is booked for its own time too: a count made after it, and sent after it, replaces it.
create or replace function private.book_stock_edit() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  missing numeric;
begin
  if current_setting('private.stock_booked', true) = 'on'
    or (tg_op = 'UPDATE' and new.stock_quantity = old.stock_quantity)
  then
    return null;
  end if;
  missing := new.stock_quantity - private.ledger_sum(new.id, new.user_id);
  if missing <> 0 then
    insert into inventory_movements (
      variation_id, item_id, quantity_delta, movement_type, location_id, user_id, created_at
    ) values (
      new.id, new.item_id, missing, case tg_op when 'INSERT' then 'opening_balance' else 'recount' end,
      new.location_id, new.user_id,
      greatest(old.updated_at + interval '1 microsecond', least(now(), new.updated_at))
    );
  end if;
  return null;
end
$$;

-- An ingredient that was deleted meanwhile has no stock to adjust.
create or replace function public.adjust_recipe_stock(
  p_movement_id uuid,
  p_recipe_id uuid,
  p_movement_type text,
  p_quantity numeric,
  p_notes text default null
) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller();
  recipe pos_recipes;
  is_applied boolean;
begin
  select * into recipe from pos_recipes where id = p_recipe_id and user_id = owner for no key update;
  if not found then
    raise exception 'Ingredient not found' using errcode = 'no_data_found';
  elsif not recipe.is_active then
    raise exception 'This was deleted meanwhile. It cannot be changed any more.' using errcode = 'PT410';
  end if;
  insert into pos_recipe_stock_movements (id, recipe_id, movement_type, quantity, notes, user_id)
  values (p_movement_id, p_recipe_id, p_movement_type, p_quantity, p_notes, owner)
  on conflict do nothing;
  is_applied := found;
  if is_applied then
    update pos_recipes set current_stock = current_stock + p_quantity where id = p_recipe_id
    returning * into recipe;
  end if;
  return jsonb_build_object('applied', is_applied, 'current_stock', recipe.current_stock);
end
$$;
