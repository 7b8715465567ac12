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
call private.open_to_owners('profiles', 'id = (select auth.uid())');
revoke delete on public.profiles from authenticated;

-- Definer, because sign-up runs as the platform's own role. A failure here would refuse the new account, while the
-- register writes the profile itself when it is missing.
create function private.new_account() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  insert into profiles (id) values (new.id) on conflict do nothing;
  return new;
exception when others then
  raise warning 'No profile made for account %: %', new.id, sqlerrm;
  return new;
end
$$;
create trigger new_account after insert on auth.users
  for each row execute function private.new_account();

-- Definer, because other profiles are not readable. The first name of a new business is a person's, and passes.
create function private.unique_username() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if old.username <> '' and new.username <> '' and new.username <> old.username
    and exists (select from profiles where username = new.username and id <> new.id)
  then
    raise exception 'Username already exists. Please choose another.' using errcode = 'unique_violation';
  end if;
  return new;
end
$$;
create trigger unique_username before update of username on public.profiles
  for each row execute function private.unique_username();

create function public.check_user_exists(email_input text) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select exists (select from auth.users where lower(email) = lower(trim(email_input)))
$$;
create function public.check_user_exists_simple(email_input text) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select check_user_exists(email_input)
$$;
grant execute on function public.check_user_exists, public.check_user_exists_simple to anon, authenticated;

-- Places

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
call private.open_to_owners('pos_locations');

-- When the registers of a place lock themselves, and what they may do without a network.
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
call private.open_to_owners(
  'location_pos_policies', 'exists (select from public.pos_locations parent where parent.id = location_id)'
);

create function private.raise_version() returns trigger language plpgsql as $$
begin
  new.version := old.version;
  if new is distinct from old then
    new.version := old.version + 1;
  end if;
  return new;
end
$$;
create trigger raise_version before update on public.location_pos_policies
  for each row execute function private.raise_version();

-- The business day at a time: it starts at the cut-off "HH:MM" in the zone. A zone that is not known counts as UTC, a
-- cut-off that is no time of day as midnight.
create function private.business_day(at_time timestamptz, zone text, cutoff text) returns date
language plpgsql stable as $$
declare
  since_midnight interval :=
    case when trim(cutoff) ~ '^([01][0-9]|2[0-3]):[0-5][0-9]$' then trim(cutoff) else '00:00' end;
begin
  return (at_time at time zone coalesce(nullif(trim(zone), ''), 'UTC') - since_midnight)::date;
exception when invalid_parameter_value then
  return (at_time at time zone 'UTC' - since_midnight)::date;
end
$$;
