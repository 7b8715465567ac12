-- Helpers and trigger functions: the REST interface answers for "public" only.
create schema if not exists private;
grant usage on schema private to anon, authenticated, service_role;

-- A call without a session must end in an error. An empty answer would wipe the register's local catalog, so
-- nothing in "public" is open to a client until a migration says so.
alter default privileges in schema public revoke all on tables from anon, authenticated;
alter default privileges in schema public revoke all on sequences from anon, authenticated;
alter default privileges in schema public revoke execute on functions from anon, authenticated;
-- Postgres opens every new function to everybody, which only a rule for all schemas takes back.
alter default privileges revoke execute on functions from public;
alter default privileges in schema private grant execute on functions to authenticated, service_role;
alter default privileges in schema public grant all on tables to service_role;
alter default privileges in schema public grant all on sequences to service_role;
alter default privileges in schema public grant execute on functions to service_role;

create table public.profiles (
  id uuid primary key references auth.users (id) on delete cascade,
  username text,
  mobile_number text,
  business_name text,
  business_logo_path text,
  business_type text,
  location_type text,
  address_line_1 text,
  address_line_2 text,
  city text,
  postal_code text,
  country_id text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table public.pos_locations (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  name text not null,
  business_name text,
  nickname text,
  description text,
  address_line_1 text,
  address_line_2 text,
  city text,
  state_province text,
  postal_code text,
  country text,
  phone text,
  email text,
  is_default boolean not null default false,
  is_active boolean not null default true,
  report_day_cutoff text,
  report_timezone text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_locations (user_id);

create table public.location_pos_policies (
  location_id uuid primary key references public.pos_locations (id) on delete cascade,
  version integer not null default 1,
  enabled boolean not null default false,
  idle_lock_seconds numeric not null default 40,
  full_offline_hours numeric not null default 24,
  restricted_offline_hours numeric not null default 48,
  allow_restricted_cash boolean not null default true,
  allow_restricted_offline_card boolean not null default true,
  allow_full_offline_refunds boolean not null default false,
  max_offline_transaction_amount numeric,
  max_pending_offline_transactions integer,
  updated_by uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
