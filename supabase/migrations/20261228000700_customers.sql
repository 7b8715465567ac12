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
call private.open_to_owners('customers');
call private.fill_nulls_of('customers');

create table public.customer_groups (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  name text not null,
  description text,
  created_at timestamptz not null default now()
);
create index on public.customer_groups (user_id);
call private.open_to_owners('customer_groups');

create table public.customer_group_members (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null references public.customers (id) on delete cascade,
  group_id uuid not null references public.customer_groups (id) on delete cascade,
  created_at timestamptz not null default now(),
  unique (customer_id, group_id)
);
call private.open_to_owners(
  'customer_group_members', 'exists (select from public.customers parent where parent.id = customer_id)'
);

create table public.customer_transactions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  customer_id uuid not null references public.customers (id) on delete cascade,
  amount numeric,
  notes text,
  transaction_date timestamptz not null default now()
);
call private.open_to_owners('customer_transactions');
