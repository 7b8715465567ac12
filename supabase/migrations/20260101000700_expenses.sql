create table public.pos_vendors (
  id uuid primary key default gen_random_uuid(),
  profile_id uuid not null default auth.uid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  name text not null,
  email text,
  phone text,
  address text,
  default_category text,
  bank_account_name text,
  bank_account_number text,
  bank_name text,
  bank_routing_number text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_vendors (profile_id);

create table public.pos_expenses (
  id uuid primary key default gen_random_uuid(),
  profile_id uuid not null default auth.uid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  vendor_id uuid not null references public.pos_vendors (id),
  amount numeric not null,
  paid_amount numeric not null default 0,
  category text,
  expense_type text,
  due_date date,
  bill_id text,
  message text,
  attachment_url text,
  status text not null default 'outstanding',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_expenses (profile_id, location_id, due_date);
create index on public.pos_expenses (vendor_id);

create table public.pos_expense_payments (
  id uuid primary key default gen_random_uuid(),
  expense_id uuid not null references public.pos_expenses (id) on delete cascade,
  profile_id uuid not null default auth.uid(),
  user_id uuid not null default auth.uid(),
  amount numeric not null,
  payment_method text,
  notes text,
  payment_date timestamptz not null default now(),
  created_at timestamptz not null default now()
);
create index on public.pos_expense_payments (expense_id);

create table public.pos_expense_categories (
  category_key text primary key,
  display_name text not null,
  icon text,
  is_active boolean not null default true,
  sort_order integer not null default 0
);
