-- The stock ledger. "variation_id" has no key: a sale of a variation that is not here yet is recorded too.
create table public.inventory_movements (
  id uuid primary key default gen_random_uuid(),
  variation_id uuid not null,
  item_id uuid,
  quantity_delta numeric not null,
  movement_type text not null,
  reference_type text,
  reference_id text,
  location_id uuid,
  user_id uuid not null default auth.uid(),
  actor_type text not null default 'system',
  actor_team_member_id uuid,
  allow_negative boolean not null default false,
  notes text,
  created_at timestamptz not null default now(),
  -- What somebody found. "quantity_delta" is by how much the ledger was off then.
  counted integer
) with (autovacuum_analyze_scale_factor = 0.01);
create index on public.inventory_movements (user_id, variation_id) include (quantity_delta);
-- The movements of one sale: a payment that fails gives its stock back.
create index on public.inventory_movements (reference_id);
create index on public.inventory_movements (variation_id, created_at) where counted is not null;
-- A count sums up what has moved since it was typed. Without the time in the index it reads each sale there ever was.
create index on public.inventory_movements (variation_id, created_at);
call private.open_to_owners('inventory_movements');
revoke insert, update, delete on public.inventory_movements from authenticated;

-- What the ledger of an owner's variation adds up to. Anybody may have recorded movements of an unknown id, so only
-- the owner's count.
create function private.ledger_sum(of_variation uuid, of_owner uuid) returns numeric language sql stable as $$
  select coalesce(sum(quantity_delta), 0) from public.inventory_movements
  where variation_id = of_variation and user_id = of_owner
$$;

-- Definer, because the ledger is closed to clients. The stock procedures book their own movements: they set
-- "private.stock_booked" for the time of their update. An edit that was made offline is booked for its own time: a
-- count made after it, and sent after it, replaces it.
create function private.book_stock_edit() returns trigger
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
create trigger book_stock_edit after insert or update of stock_quantity on public.pos_variations
  for each row execute function private.book_stock_edit();

-- The one way in which a sale, a receipt or a count changes stock, once per movement. "p_occurred_at" is by the
-- device's clock, as the times of its edits are; "p_happened_at" is the same moment by the backend's.
--
-- A count holds for the moment in which it was typed, whenever it arrives. What moved before that moment is in it, also
-- when it is heard of later: it then changes how far the count was off, and not the stock.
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

-- Over a slow line one answer per movement takes minutes, in which the other registers sell what is gone. One that is
-- refused is answered with its error and holds up none of the others.
create function public.record_inventory_movements(p_movements jsonb) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  entry jsonb;
  movement record;
  answers jsonb := '[]';
begin
  -- Registers that send at the same moment book the same variations in the same order: neither waits for the other.
  for entry in
    select value from jsonb_array_elements(p_movements) with ordinality
    order by value ->> 'p_variation_id', ordinality
  loop
    begin
      select * into movement from jsonb_to_record(entry) as (
        p_variation_id uuid, p_movement_type text, p_quantity_delta numeric, p_client_movement_id uuid,
        p_location_id uuid, p_reference_type text, p_reference_id text, p_actor_type text,
        p_actor_team_member_id uuid, p_allow_negative boolean, p_occurred_at timestamptz, p_happened_at timestamptz,
        p_counted integer
      );
      answers := answers || (
        public.record_inventory_movement(
          movement.p_variation_id, movement.p_movement_type, movement.p_quantity_delta,
          movement.p_client_movement_id, movement.p_location_id, movement.p_reference_type, movement.p_reference_id,
          movement.p_actor_type, movement.p_actor_team_member_id, movement.p_allow_negative, movement.p_occurred_at,
          movement.p_happened_at, movement.p_counted
        ) || jsonb_build_object('id', entry -> 'p_client_movement_id')
      );
    exception when others then
      answers := answers || jsonb_build_object(
        'id', entry -> 'p_client_movement_id', 'code', sqlstate, 'message', sqlerrm
      );
    end;
  end loop;
  return answers;
end
$$;

-- A recount with its reason. The type and notes go into the ledger; the other figures are the device's own view.
create function public.adjust_variation_stock_and_log(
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

-- Ingredients

create table public.pos_recipes (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  name text not null,
  description text,
  cost numeric not null default 0,
  quantity numeric not null default 1,
  unit_id uuid references public.pos_units (id) on delete set null,
  current_stock numeric not null default 0,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_recipes (user_id);
call private.open_to_owners('pos_recipes');

create table public.pos_recipe_stock_movements (
  id uuid primary key default gen_random_uuid(),
  recipe_id uuid not null references public.pos_recipes (id) on delete cascade,
  movement_type text not null,
  quantity numeric not null,
  notes text,
  user_id uuid not null default auth.uid(),
  created_at timestamptz not null default now()
);
create index on public.pos_recipe_stock_movements (user_id, created_at desc);
call private.open_to_owners('pos_recipe_stock_movements');

-- Changes an ingredient's stock by a difference, once per movement. One that was deleted meanwhile has none.
create function public.adjust_recipe_stock(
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

create table public.pos_variation_recipes (
  id uuid primary key default gen_random_uuid(),
  variation_id uuid not null references public.pos_variations (id) on delete cascade,
  recipe_id uuid not null references public.pos_recipes (id) on delete cascade,
  quantity_used numeric not null default 1,
  user_id uuid not null default auth.uid(),
  location_id uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_variation_recipes (user_id);
call private.open_to_owners('pos_variation_recipes');
call private.fill_nulls_of('pos_variation_recipes');

create table public.pos_product_recipes (
  id uuid primary key default gen_random_uuid(),
  item_id uuid not null references public.pos_items (id) on delete cascade,
  recipe_id uuid not null references public.pos_recipes (id) on delete cascade,
  quantity_used numeric not null default 1,
  user_id uuid not null default auth.uid(),
  location_id uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
call private.open_to_owners('pos_product_recipes');

create table public.pos_storage_items (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  name text,
  cost_per_unit numeric not null default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_storage_items (user_id);
call private.open_to_owners('pos_storage_items');

create table public.pos_recipe_components (
  id uuid primary key default gen_random_uuid(),
  recipe_id uuid not null references public.pos_recipes (id) on delete cascade,
  storage_item_id uuid references public.pos_storage_items (id) on delete set null,
  quantity_required numeric not null default 0,
  user_id uuid not null default auth.uid()
);
call private.open_to_owners(
  'pos_recipe_components', 'exists (select from public.pos_recipes parent where parent.id = recipe_id)'
);
create trigger take_owner before insert or update of user_id, recipe_id on public.pos_recipe_components
  for each row execute function private.take_owner('recipe_id', 'pos_recipes');

grant execute on function
  public.record_inventory_movement, public.record_inventory_movements, public.adjust_variation_stock_and_log,
  public.adjust_recipe_stock
to authenticated;
