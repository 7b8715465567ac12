create table public.customers (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  first_name text not null,
  last_name text,
  email text,
  phone_number text,
  company text,
  reference_id text,
  address_line1 text,
  address_line2 text,
  city text,
  region text,
  postal_code text,
  country text,
  groups text,
  notes text,
  birthday text,
  subscribe_to_marketing boolean not null default false,
  appointment_notifications text,
  last_visited timestamptz,
  total_spent numeric not null default 0,
  total_visits integer not null default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.customers (user_id, location_id, last_visited);

create table public.customer_groups (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  name text not null,
  description text,
  created_at timestamptz not null default now()
);

create table public.customer_group_members (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null references public.customers (id) on delete cascade,
  group_id uuid not null references public.customer_groups (id) on delete cascade,
  created_at timestamptz not null default now(),
  unique (customer_id, group_id)
);
create index on public.customer_group_members (group_id);

create table public.customer_transactions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  customer_id uuid not null references public.customers (id) on delete cascade,
  amount numeric,
  notes text,
  transaction_date timestamptz not null default now()
);
create index on public.customer_transactions (customer_id);

create table public.loyalty_programs (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  name text,
  rounding_mode text,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table public.loyalty_rules (
  id uuid primary key default gen_random_uuid(),
  program_id uuid not null references public.loyalty_programs (id) on delete cascade,
  is_active boolean not null default true,
  priority integer not null default 0,
  rule_type text not null,
  points_value numeric not null default 0,
  spend_amount numeric,
  min_quantity numeric,
  item_id uuid,
  category_id uuid
);
create index on public.loyalty_rules (program_id);

create table public.loyalty_tiers (
  id uuid primary key default gen_random_uuid(),
  program_id uuid not null references public.loyalty_programs (id) on delete cascade,
  name text not null
);

create table public.loyalty_promotions (
  id uuid primary key default gen_random_uuid(),
  program_id uuid not null references public.loyalty_programs (id) on delete cascade,
  is_active boolean not null default true,
  promotion_type text not null,
  multiplier_value numeric,
  bonus_points numeric,
  minimum_spend numeric,
  eligibility_type text not null default 'all_items_categories',
  starts_at timestamptz,
  ends_at timestamptz
);
create index on public.loyalty_promotions (program_id);

create table public.loyalty_promotion_locations (
  id uuid primary key default gen_random_uuid(),
  promotion_id uuid not null references public.loyalty_promotions (id) on delete cascade,
  location_id uuid not null
);
create index on public.loyalty_promotion_locations (promotion_id);

create table public.loyalty_promotion_items (
  id uuid primary key default gen_random_uuid(),
  promotion_id uuid not null references public.loyalty_promotions (id) on delete cascade,
  item_id uuid not null
);
create index on public.loyalty_promotion_items (promotion_id);

create table public.loyalty_promotion_categories (
  id uuid primary key default gen_random_uuid(),
  promotion_id uuid not null references public.loyalty_promotions (id) on delete cascade,
  category_id uuid not null
);
create index on public.loyalty_promotion_categories (promotion_id);

create table public.customer_loyalty_wallets (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null unique references public.customers (id) on delete cascade,
  program_id uuid,
  location_id uuid,
  user_id uuid not null default auth.uid(),
  points_balance numeric not null default 0,
  lifetime_earned numeric not null default 0,
  lifetime_redeemed numeric not null default 0,
  current_tier_id uuid references public.loyalty_tiers (id) on delete set null,
  last_accrued_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

-- "payment_id" has no key: the ledger outlives a deleted payment.
create table public.loyalty_transactions (
  id uuid primary key default gen_random_uuid(),
  wallet_id uuid not null references public.customer_loyalty_wallets (id) on delete cascade,
  customer_id uuid,
  program_id uuid,
  location_id uuid,
  user_id uuid not null default auth.uid(),
  payment_id bigint,
  transaction_type text not null,
  points_amount integer not null,
  balance_after numeric,
  reason text,
  reference_type text,
  reference_id text,
  idempotency_key text unique,
  rule_snapshot jsonb,
  created_at timestamptz not null default now()
);
create index on public.loyalty_transactions (wallet_id);
create index on public.loyalty_transactions (payment_id);
