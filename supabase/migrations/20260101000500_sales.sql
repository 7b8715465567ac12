-- Ids start high, so that none ever equals a sale that a device numbered 1, 2, 3, ...
create table public.payments (
  id bigint primary key generated always as identity (start with 10000000000),
  reference text not null,
  client_txn_id uuid,
  user_id uuid not null default auth.uid(),
  api_source text not null,
  payment_method text,
  provider_id integer,
  amount numeric not null,
  discount_amount numeric not null default 0,
  discount_id uuid,
  product text,
  callback text,
  hash text,
  client_username text,
  mobile_no text,
  callback_status text,
  payment_status text,
  response_order_id text,
  response_desc text,
  response_source text,
  provider_reference text,
  status_reason text,
  response_code integer,
  provider_metadata jsonb,
  customer_id uuid references public.customers (id) on delete set null,
  location_id uuid,
  team_member_id uuid,
  shift_log_id uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (user_id, client_txn_id),
  unique (user_id, reference)
);
create index on public.payments (user_id, created_at desc);
create index on public.payments (user_id, location_id, created_at desc);
create index on public.payments (user_id, team_member_id, created_at desc);
create index on public.payments (customer_id);

-- The secret in the address at which a gateway reports on a payment. Not unique: a sale is never refused over it.
create function private.callback_token(callback text) returns text language sql immutable as $$
  select substring(callback from '[?&]token=([^&]{16,64})')
$$;
create index payments_callback_token_idx on public.payments (private.callback_token(callback), id)
  where private.callback_token(callback) is not null;

create table public.payment_items (
  id uuid primary key default gen_random_uuid(),
  payment_id bigint not null references public.payments (id) on delete cascade,
  variation_id uuid references public.pos_variations (id),
  item_id uuid references public.pos_items (id),
  quantity numeric not null default 1,
  price_per_unit numeric not null default 0,
  total_price numeric not null default 0,
  discount_amount numeric not null default 0,
  tax_amount numeric not null default 0,
  tax_details text,
  modifiers jsonb not null default '[]',
  user_id uuid not null default auth.uid(),
  location_id uuid,
  created_at timestamptz not null default now()
);
create index on public.payment_items (payment_id);
create index on public.payment_items (item_id);
create index on public.payment_items (variation_id);
create index on public.payment_items (user_id);

create table public.payment_parts (
  id uuid primary key default gen_random_uuid(),
  payment_id bigint not null references public.payments (id) on delete cascade,
  part_index integer not null,
  payment_method text,
  network_name text,
  provider_id integer,
  amount numeric not null,
  reference text,
  user_id uuid not null default auth.uid(),
  location_id uuid,
  created_at timestamptz not null default now(),
  unique (payment_id, part_index)
);

create table public.receipts (
  id uuid primary key default gen_random_uuid(),
  payment_id bigint not null references public.payments (id) on delete cascade,
  receipt_type text not null default 'thermal',
  receipt_format text not null default 'thermal',
  receipt_data jsonb,
  print_status text not null default 'success',
  error_message text,
  printed_by uuid,
  user_id uuid not null default auth.uid(),
  printed_at timestamptz not null default now(),
  created_at timestamptz not null default now()
);
create index on public.receipts (payment_id);
create unique index receipts_standard_key on public.receipts (payment_id) where receipt_type = 'standard';

create table public.payment_provider_settings (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null,
  country_code text not null,
  context text not null,
  provider text not null,
  is_active boolean not null default true,
  config jsonb not null default '{}',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (user_id, country_code, context, provider)
);

create table public.payment_callbacks (
  id uuid primary key default gen_random_uuid(),
  user_id uuid default auth.uid(),
  payment_id bigint,
  reference text,
  order_id text,
  response_code text,
  response_desc text,
  source text,
  payload jsonb,
  created_at timestamptz not null default now()
);

create table public.payment_reconciliations (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  reference text,
  status text,
  payload jsonb,
  created_at timestamptz not null default now()
);

create table public.pos_transactions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  reference_number text,
  payment_method text,
  payment_provider text,
  payment_reference text,
  notes text,
  payment_status text not null default 'Pending',
  total_amount numeric not null default 0,
  customer_id uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table public.pos_transaction_items (
  id uuid primary key default gen_random_uuid(),
  transaction_id uuid not null references public.pos_transactions (id) on delete cascade,
  item_id uuid,
  quantity numeric not null default 0,
  price_per_unit numeric not null default 0,
  discount_amount numeric not null default 0,
  total_price numeric not null default 0,
  created_at timestamptz not null default now()
);
create index on public.pos_transaction_items (transaction_id);
create index on public.pos_transaction_items (item_id);

create table public.invoices (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  total_amount numeric,
  discount_amount numeric,
  tax_amount numeric,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.invoices (user_id);

create table public.invoice_items (
  id uuid primary key default gen_random_uuid(),
  invoice_id uuid not null references public.invoices (id) on delete cascade,
  name text,
  quantity numeric not null default 0,
  total_price numeric not null default 0
);
create index on public.invoice_items (invoice_id);

create table public.invoice_payments (
  id uuid primary key default gen_random_uuid(),
  invoice_id uuid not null references public.invoices (id) on delete cascade,
  amount numeric not null default 0,
  payment_method text,
  payment_date timestamptz,
  created_at timestamptz not null default now()
);
create index on public.invoice_payments (invoice_id);
