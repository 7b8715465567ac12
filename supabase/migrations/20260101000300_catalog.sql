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
create index on public.pos_categories (parent_id);
create index on public.pos_categories (department_id);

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

create table public.system_units (
  id uuid primary key default gen_random_uuid(),
  name text not null unique,
  abbreviation text not null,
  category text not null,
  precision integer not null default 3
);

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
create index on public.pos_items (category_id);
create index on public.pos_items (department_id);
create index on public.pos_items (barcode);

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
  updated_at timestamptz not null default now()
);
create index on public.pos_variations (user_id);
create index on public.pos_variations (item_id);
create index on public.pos_variations (barcode);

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

create table public.pos_tax_items (
  id uuid primary key default gen_random_uuid(),
  tax_id uuid not null references public.pos_taxes (id) on delete cascade,
  item_id uuid not null references public.pos_items (id) on delete cascade,
  user_id uuid not null default auth.uid(),
  location_id uuid,
  created_at timestamptz not null default now()
);
create index on public.pos_tax_items (tax_id);
create index on public.pos_tax_items (item_id);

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
create index on public.pos_modifier_options (group_id);

create table public.pos_item_modifier_groups (
  id uuid primary key default gen_random_uuid(),
  item_id uuid not null references public.pos_items (id) on delete cascade,
  group_id uuid not null references public.pos_modifier_groups (id) on delete cascade,
  user_id uuid not null default auth.uid(),
  sort_order integer not null default 0,
  created_at timestamptz not null default now()
);
create index on public.pos_item_modifier_groups (item_id);
create index on public.pos_item_modifier_groups (group_id);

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
  created_at timestamptz not null default now()
);
create index on public.inventory_movements (variation_id);
create index on public.inventory_movements (user_id, variation_id) include (quantity_delta);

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
create index on public.pos_recipes (unit_id);

create table public.pos_recipe_stock_movements (
  id uuid primary key default gen_random_uuid(),
  recipe_id uuid not null references public.pos_recipes (id) on delete cascade,
  movement_type text not null,
  quantity numeric not null,
  notes text,
  user_id uuid not null default auth.uid(),
  created_at timestamptz not null default now()
);
create index on public.pos_recipe_stock_movements (recipe_id);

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
create index on public.pos_variation_recipes (variation_id);
create index on public.pos_variation_recipes (recipe_id);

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
create index on public.pos_product_recipes (item_id);
create index on public.pos_product_recipes (recipe_id);

create table public.pos_storage_items (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  name text,
  cost_per_unit numeric not null default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table public.pos_recipe_components (
  id uuid primary key default gen_random_uuid(),
  recipe_id uuid not null references public.pos_recipes (id) on delete cascade,
  storage_item_id uuid references public.pos_storage_items (id) on delete set null,
  quantity_required numeric not null default 0
);
create index on public.pos_recipe_components (recipe_id);
