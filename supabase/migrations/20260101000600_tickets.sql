create table public.pos_floors (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  name text not null,
  description text,
  sort_order integer not null default 0,
  is_default boolean not null default false,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_floors (user_id);

create table public.pos_tables (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  floor_id uuid references public.pos_floors (id) on delete set null,
  name text not null,
  seats integer not null default 4,
  status text not null default 'available',
  shape text not null default 'square',
  sort_order integer not null default 0,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_tables (user_id);

create table public.saved_orders (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  customer_id uuid references public.customers (id) on delete set null,
  table_id uuid references public.pos_tables (id) on delete set null,
  status text not null default 'active',
  ticket_name text,
  ticket_code text,
  notes text,
  ticket_source text not null default 'pos',
  total_amount numeric not null default 0,
  discount_amount numeric not null default 0,
  assigned_to uuid references public.team_members (id) on delete set null,
  created_by uuid references public.team_members (id) on delete set null,
  completed_by uuid references public.team_members (id) on delete set null,
  completed_at timestamptz,
  voided_at timestamptz,
  voided_by uuid,
  void_reason_code text,
  void_reason_note text,
  bill_print_count integer not null default 0,
  first_bill_printed_at timestamptz,
  last_bill_printed_at timestamptz,
  last_bill_printed_by uuid,
  action_authorization_id text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.saved_orders (user_id, location_id, status, created_at desc);
create index on public.saved_orders (customer_id);
create index on public.saved_orders (assigned_to);
create index on public.saved_orders (created_by);
create index on public.saved_orders (table_id);

-- All lines of one save share their time: "line_no" keeps their order.
create table public.saved_order_items (
  id uuid primary key default gen_random_uuid(),
  line_no bigint not null generated always as identity,
  saved_order_id uuid not null references public.saved_orders (id) on delete cascade,
  item_id uuid references public.pos_items (id) on delete set null,
  variation_id uuid references public.pos_variations (id) on delete set null,
  quantity numeric not null default 1,
  price_per_unit numeric not null default 0,
  total_price numeric not null default 0,
  status text not null default 'pending',
  note text,
  modifiers jsonb not null default '[]',
  is_new boolean not null default false,
  location_id uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.saved_order_items (saved_order_id);
create index on public.saved_order_items (item_id);
create index on public.saved_order_items (variation_id);

create table public.ticket_assignments (
  id uuid primary key default gen_random_uuid(),
  ticket_id uuid not null references public.saved_orders (id) on delete cascade,
  assigned_from uuid references public.team_members (id) on delete set null,
  assigned_to uuid references public.team_members (id) on delete set null,
  assigned_by uuid references public.team_members (id) on delete set null,
  notes text,
  user_id uuid not null default auth.uid(),
  location_id uuid,
  assigned_at timestamptz not null default now()
);
create index on public.ticket_assignments (ticket_id, assigned_at desc);

create table public.location_ticket_action_policies (
  location_id uuid primary key references public.pos_locations (id) on delete cascade,
  version integer not null default 1,
  require_bill_reprint_override boolean not null default false,
  require_ticket_print_override boolean not null default false,
  require_add_items_override boolean not null default true,
  updated_at timestamptz not null default now()
);

-- No keys: an event made offline may arrive before its ticket.
create table public.ticket_action_events (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  idempotency_key text not null,
  ticket_id uuid,
  location_id uuid,
  approved_by uuid,
  action text not null,
  status text not null default 'authorized',
  policy_version integer,
  was_offline boolean not null default false,
  error_message text,
  occurred_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (user_id, idempotency_key)
);

create table public.menu_order_inquiries (
  id uuid primary key default gen_random_uuid(),
  business_owner_id uuid not null,
  location_id uuid,
  menu_slug text,
  customer_name text,
  customer_email text,
  customer_phone text,
  customer_notes text,
  delivery_address text,
  delivery_notes text,
  source_host text,
  source_path text,
  order_type text not null default 'pickup',
  line_items jsonb not null default '[]',
  subtotal_amount numeric not null default 0,
  total_amount numeric not null default 0,
  currency_code text,
  status text not null default 'NEW',
  acknowledged_at timestamptz,
  fulfilled_at timestamptz,
  cancelled_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.menu_order_inquiries (business_owner_id, created_at desc);

create table public.menu_order_payments (
  id uuid primary key default gen_random_uuid(),
  inquiry_id uuid not null references public.menu_order_inquiries (id) on delete cascade,
  payment_method text,
  status text,
  reference text,
  provider text,
  amount numeric not null default 0,
  paid_at timestamptz,
  created_at timestamptz not null default now()
);
create index on public.menu_order_payments (inquiry_id);

create table public.kds_push_tokens (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  token text not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
