create table public.pos_departments (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  name text not null,
  description text,
  tile_color text,
  is_default boolean not null default false,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_departments (user_id, location_id);
call private.open_to_owners('pos_departments');
call private.fill_nulls_of('pos_departments');

create table public.pos_categories (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  name text not null,
  description text,
  icon_name text,
  image_url text,
  tile_color text,
  tile_label text,
  parent_id uuid references public.pos_categories (id),
  department_id uuid references public.pos_departments (id),
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_categories (user_id, location_id);
call private.open_to_owners('pos_categories');
call private.fill_nulls_of('pos_categories');

-- Those without an owner are everybody's.
create table public.pos_units (
  id uuid primary key default gen_random_uuid(),
  user_id uuid default auth.uid(),
  location_id uuid,
  name text not null,
  abbreviation text not null,
  category text,
  precision integer default 3,
  is_system boolean not null default false,
  track_stock boolean not null default false,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_units (user_id);
call private.open_to_owners('pos_units');
call private.fill_nulls_of('pos_units');
create policy shared on public.pos_units for select to authenticated using (user_id is null);

create function private.own_unit() returns trigger language plpgsql as $$
begin
  new.is_system := new.is_system and new.user_id is null;
  return new;
end
$$;
create trigger own_unit before insert or update on public.pos_units
  for each row execute function private.own_unit();

create table public.system_units (
  id uuid primary key default gen_random_uuid(),
  name text not null unique,
  abbreviation text not null,
  category text not null,
  precision integer not null default 3
);
call private.open_to_owners('system_units', 'true');
revoke insert, update, delete on public.system_units from authenticated;
insert into public.system_units (category, name, abbreviation, precision) values
  ('Count', 'Per Item', 'item', 0),
  ('Count', 'Piece', 'pc', 0),
  ('Count', 'Box', 'box', 0),
  ('Count', 'Pack', 'pack', 0),
  ('Count', 'Service', 'svc', 0),
  ('Weight', 'Kilogram', 'kg', 3),
  ('Weight', 'Gram', 'g', 3),
  ('Weight', 'Pound', 'lb', 3),
  ('Weight', 'Ounce', 'oz', 3),
  ('Weight', 'Tonne', 't', 3),
  ('Volume', 'Liter', 'L', 3),
  ('Volume', 'Milliliter', 'mL', 3),
  ('Volume', 'Gallon', 'gal', 3),
  ('Volume', 'Quart', 'qt', 3),
  ('Volume', 'Pint', 'pt', 3),
  ('Volume', 'Cup', 'c', 3),
  ('Volume', 'Fluid Ounce', 'fl oz', 3),
  ('Length', 'Meter', 'm', 3),
  ('Length', 'Centimeter', 'cm', 3),
  ('Length', 'Millimeter', 'mm', 3),
  ('Length', 'Foot', 'ft', 3),
  ('Length', 'Inch', 'in', 3),
  ('Area', 'Square Meter', 'sq m', 3),
  ('Area', 'Square Centimeter', 'sq cm', 3),
  ('Area', 'Square Foot', 'sq ft', 3),
  ('Area', 'Square Inch', 'sq in', 3),
  ('Area', 'Acre', 'ac', 3),
  ('Area', 'Hectare', 'ha', 3),
  ('Time', 'Second', 'sec', 3),
  ('Time', 'Minute', 'min', 3),
  ('Time', 'Hour', 'hr', 3),
  ('Time', 'Day', 'day', 3);

create table public.pos_items (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  name text not null,
  description text,
  image_url text,
  tile_color text,
  barcode text,
  stock_keeping_unit text,
  price numeric not null default 0,
  category_id uuid references public.pos_categories (id),
  department_id uuid references public.pos_departments (id),
  unit_id uuid,
  recipe_id uuid,
  stock_quantity integer not null default 0 check (stock_quantity >= 0),
  track_stock boolean not null default true,
  is_taxable boolean not null default true,
  is_active boolean not null default true,
  recipe_auto_deplete boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_items (user_id, location_id);
create index on public.pos_items (barcode);
call private.open_to_owners('pos_items');
call private.fill_nulls_of('pos_items');

create table public.pos_variations (
  id uuid primary key default gen_random_uuid(),
  item_id uuid not null references public.pos_items (id) on delete cascade,
  user_id uuid not null default auth.uid(),
  location_id uuid,
  name text not null default 'Regular',
  price numeric not null default 0,
  cost_price numeric,
  cost_mode text,
  stock_quantity integer not null default 0 check (stock_quantity >= 0),
  track_stock boolean not null default true,
  is_active boolean not null default true,
  is_default boolean not null default false,
  barcode text,
  sku text,
  gtin text,
  unit_id uuid,
  recipe_id uuid,
  -- As typed: half dates such as "2025-06" are legal.
  expiry_date text,
  sync_status text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  -- What it has cost before, each time with "until": a sale may come days after it was made, and later than a new cost.
  past_costs jsonb
);
create index on public.pos_variations (user_id);
create index on public.pos_variations (barcode);
call private.open_to_owners('pos_variations');
call private.fill_nulls_of('pos_variations');

-- A sold line keeps the cost of its time: a new cost price says nothing of what was sold before. What was sold before
-- any cost was known takes the first one.
create function private.note_past_cost() returns trigger language plpgsql as $$
begin
  new.past_costs := old.past_costs;
  -- 0 stands for a cost that nobody has entered.
  if old.cost_price > 0 and new.cost_price is distinct from old.cost_price then
    new.past_costs := coalesce(old.past_costs, '[]') || jsonb_build_object('cost', old.cost_price, 'until', now());
  end if;
  return new;
end
$$;
create trigger note_past_cost before update of cost_price, past_costs on public.pos_variations
  for each row execute function private.note_past_cost();

-- The register's reports count by the same rule (src/services/domain/reports/counted-sales.ts).
create function private.cost_at(variation public.pos_variations, sold_at timestamptz) returns numeric
language sql stable as $$
  select coalesce(
    (
      select (past ->> 'cost')::numeric from jsonb_array_elements(variation.past_costs) with ordinality as noted (past, place)
      where (past ->> 'until')::timestamptz > sold_at
      order by place limit 1
    ),
    variation.cost_price
  )
$$;

create table public.pos_discounts (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  name text not null,
  type text not null,
  amount numeric,
  apply_after_tax boolean not null default false,
  requires_passcode boolean not null default false,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_discounts (user_id);
call private.open_to_owners('pos_discounts');
call private.fill_nulls_of('pos_discounts');

create table public.pos_taxes (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  name text not null,
  rate numeric not null default 0,
  apply_to_all boolean not null default true,
  collection_method text default 'additive',
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_taxes (user_id);
call private.open_to_owners('pos_taxes');

create table public.pos_tax_items (
  id uuid primary key default gen_random_uuid(),
  tax_id uuid not null references public.pos_taxes (id) on delete cascade,
  item_id uuid not null references public.pos_items (id) on delete cascade,
  user_id uuid not null default auth.uid(),
  location_id uuid,
  created_at timestamptz not null default now()
);
create index on public.pos_tax_items (user_id);
call private.open_to_owners('pos_tax_items');

create table public.pos_modifier_groups (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  name text not null,
  type text not null default 'addon',
  min_selection integer not null default 0,
  max_selection integer,
  sort_order integer not null default 0,
  is_required boolean not null default false,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_modifier_groups (user_id);
call private.open_to_owners('pos_modifier_groups');

create table public.pos_modifier_options (
  id uuid primary key default gen_random_uuid(),
  group_id uuid not null references public.pos_modifier_groups (id) on delete cascade,
  user_id uuid not null default auth.uid(),
  name text not null,
  price numeric not null default 0,
  is_default boolean not null default false,
  sort_order integer not null default 0,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
call private.open_to_owners('pos_modifier_options');

create table public.pos_item_modifier_groups (
  id uuid primary key default gen_random_uuid(),
  item_id uuid not null references public.pos_items (id) on delete cascade,
  group_id uuid not null references public.pos_modifier_groups (id) on delete cascade,
  user_id uuid not null default auth.uid(),
  sort_order integer not null default 0,
  created_at timestamptz not null default now()
);
create index on public.pos_item_modifier_groups (user_id);
call private.open_to_owners('pos_item_modifier_groups');

-- Deleted items

-- An item that was never sold is deleted for good. A register that was offline, or had it in the cart, may sell it all
-- the same: the first line that names it brings it back, switched off, so that sales and tickets keep its name.
create table private.deleted_items (
  id uuid primary key,
  user_id uuid not null references auth.users (id) on delete cascade,
  item jsonb not null
);
create index on private.deleted_items (user_id);

-- Both are definers, because the table is closed to clients.
create function private.keep_deleted_item() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  insert into private.deleted_items
  select old.id, id, to_jsonb(old) from auth.users where id = old.user_id -- The whole account may be going.
  on conflict (id) do update set user_id = excluded.user_id, item = excluded.item;
  return old;
end
$$;
create trigger keep_deleted_item before delete on public.pos_items
  for each row execute function private.keep_deleted_item();

-- No line is refused for want of its item. By its name, this runs before "drop_missing_refs".
create function private.bring_back_item() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  insert into pos_items
  select kept.*
  from private.deleted_items deleted,
    jsonb_populate_record(null::pos_items, deleted.item || jsonb_build_object(
      'is_active', false,
      'updated_at', now(),
      -- They may have been deleted since.
      'category_id', (select id from pos_categories where id = (deleted.item ->> 'category_id')::uuid),
      'department_id', (select id from pos_departments where id = (deleted.item ->> 'department_id')::uuid)
    )) kept
  where deleted.id = new.item_id and deleted.user_id = auth.uid()
  on conflict do nothing;
  return new;
exception when others then
  raise warning 'Item % stays deleted: %', new.item_id, sqlerrm;
  return new;
end
$$;

-- Imports

-- Two imports that know nothing of each other would each leave their items at the location. So the one that begins
-- takes the place of the one before it, and then reads what that has stored; the earlier one is refused from then on.
create table private.item_imports (
  location_id uuid primary key references public.pos_locations (id) on delete cascade,
  run uuid not null unique
);

create function public.begin_item_import(p_location_id uuid, p_run uuid) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if not exists (select from pos_locations where id = p_location_id and user_id = private.caller()) then
    raise exception 'Location not found' using errcode = 'no_data_found';
  end if;
  insert into private.item_imports (location_id, run) values (p_location_id, p_run)
  on conflict (location_id) do update set run = excluded.run;
end
$$;

-- Whoever begins now waits until the rows of this one are stored. A caller that names no run is let through.
create function private.go_on_with_import(current_run uuid) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform from private.item_imports where run = current_run for share;
  if current_run is not null and not found then
    raise exception 'An import has begun on another register. Wait for it to end, then try again.'
      using errcode = 'object_in_use';
  end if;
end
$$;

-- Stores new items with their variations, all or none: a till never has an item that cannot be sold. Sent again, they
-- become what is given now. All rows of a list have the same fields.
create function private.put_rows(target text, rows jsonb) returns void language plpgsql as $$
declare
  columns text := (select string_agg(quote_ident(field), ', ') from jsonb_object_keys(rows -> 0) field);
begin
  execute format(
    'insert into public.%1$I (%2$s) select %2$s from jsonb_populate_recordset(null::public.%1$I, $1)
     on conflict (id) do update set (%2$s) = row(%3$s)',
    target, columns,
    (select string_agg('excluded.' || quote_ident(field), ', ') from jsonb_object_keys(rows -> 0) field)
  ) using rows;
end
$$;

create function public.add_items(p_items jsonb, p_variations jsonb, p_run uuid default null) returns void
language plpgsql set search_path = public, pg_temp as $$
begin
  perform private.caller();
  perform private.go_on_with_import(p_run);
  perform private.put_rows('pos_items', p_items);
  perform private.put_rows('pos_variations', p_variations);
end
$$;

-- An import that replaces the catalog stores its items switched off. They take the place of the old ones in one step:
-- no till ever has both, or none.
create function public.replace_items(p_old_ids uuid[], p_new_ids uuid[], p_run uuid default null) returns void
language plpgsql set search_path = public, pg_temp as $$
begin
  perform private.caller();
  perform private.go_on_with_import(p_run);
  update pos_items set is_active = true, updated_at = now() where id = any(p_new_ids);
  if not found then
    raise exception 'The new items are not there' using errcode = 'no_data_found';
  end if;
  update pos_items set is_active = false, updated_at = now() where id = any(p_old_ids);
end
$$;

grant execute on function public.begin_item_import, public.add_items, public.replace_items to authenticated;
