create table public.job_roles (
  id uuid primary key default gen_random_uuid(),
  business_owner_id uuid not null default auth.uid(),
  is_system boolean not null default false,
  name text not null,
  description text,
  permissions jsonb not null default '{}',
  level numeric not null default 10,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.job_roles (business_owner_id);
call private.open_to_owners('job_roles', 'business_owner_id = (select auth.uid())');

-- Every action of every resource is named as true or false: a missing one grants nothing.
create function private.permission_set(granted jsonb) returns jsonb language sql immutable as $$
  select jsonb_object_agg(resource, (
    select jsonb_object_agg(action, coalesce(granted -> resource ? action, false)) from unnest(actions) action
  ))
  from (values
    ('pos', '{create, read, update, delete, complete_ticket, charge_cart, void_ticket}'::text[]),
    ('team', '{create, read, update, delete}'),
    ('reports', '{create, read, update, delete}'),
    ('inventory', '{create, read, update, delete}'),
    ('customers', '{create, read, update, delete}'),
    ('settings', '{create, read, update, delete}')
  ) known (resource, actions)
$$;

create function private.built_in_roles() returns table (name text, level numeric, description text, permissions jsonb)
language sql immutable as $$
  values
    (
      'Owner', 100::numeric, 'Full access to all POS sections, reports, team management, and settings.',
      private.permission_set('{
        "pos": ["create", "read", "update", "delete", "complete_ticket", "charge_cart", "void_ticket"],
        "team": ["create", "read", "update", "delete"],
        "reports": ["create", "read", "update", "delete"],
        "inventory": ["create", "read", "update", "delete"],
        "customers": ["create", "read", "update", "delete"],
        "settings": ["create", "read", "update", "delete"]
      }')
    ),
    (
      'Manager', 80, 'Run daily operations, manage tickets, reports, inventory, customers, and team members.',
      private.permission_set('{
        "pos": ["create", "read", "update", "delete", "complete_ticket", "charge_cart", "void_ticket"],
        "team": ["create", "read", "update", "delete"],
        "reports": ["read"],
        "inventory": ["create", "read", "update", "delete"],
        "customers": ["create", "read", "update", "delete"],
        "settings": ["read", "update"]
      }')
    ),
    (
      'Cashier', 50, 'Access the sales floor, work tickets, serve customers, and complete checkout.',
      private.permission_set('{
        "pos": ["create", "read", "update", "complete_ticket", "charge_cart", "void_ticket"],
        "inventory": ["read"],
        "customers": ["create", "read", "update"]
      }')
    ),
    (
      'Sales Associate', 20, 'Take and update tickets with limited access outside the core POS workflow.',
      private.permission_set('{
        "pos": ["create", "read", "update", "charge_cart", "void_ticket"],
        "inventory": ["read"],
        "customers": ["read"]
      }')
    )
$$;

create table public.team_members (
  id uuid primary key default gen_random_uuid(),
  business_owner_id uuid not null default auth.uid(),
  user_id uuid,
  preferred_name text not null,
  last_name text,
  mobile_number text,
  email text,
  location text,
  job_role_id uuid references public.job_roles (id) on delete set null,
  department_id uuid,
  location_id uuid,
  pin_code text not null check (pin_code ~ '^[0-9]{4}$'),
  permissions jsonb not null default '{}',
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (business_owner_id, pin_code)
);
create unique index team_members_owner_key on public.team_members (business_owner_id)
  where user_id = business_owner_id;
call private.open_to_owners('team_members', 'business_owner_id = (select auth.uid())');

create function public.generate_unique_pin(p_owner_id uuid) returns text
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller(p_owner_id);
  free text;
begin
  select pin into free
  from generate_series(0, 9999) number
  cross join lateral (select lpad(number::text, 4, '0') as pin) digits
  where pin not in (select pin_code from team_members where business_owner_id = owner)
  order by random() limit 1;
  if not found then
    raise exception 'No free PIN left';
  end if;
  return free;
end
$$;

-- Runs before every online member list: makes what is missing, and nothing twice.
create function public.ensure_owner_team_member(owner_user_id uuid, requested_pin text default null) returns uuid
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller(owner_user_id);
  owner_role uuid;
  member team_members;
begin
  if requested_pin !~ '^[0-9]{4}$' then
    raise exception 'Owner passcode must be exactly 4 digits';
  end if;
  perform pg_advisory_xact_lock(hashtextextended('owner member ' || owner, 0));

  insert into job_roles (business_owner_id, name, level, description, permissions)
  select owner, built_in.*
  from private.built_in_roles() built_in
  where not exists (
    select from job_roles where business_owner_id = owner and lower(trim(job_roles.name)) = lower(built_in.name)
  );
  select id into owner_role from job_roles
  where business_owner_id = owner and lower(trim(name)) = 'owner' order by created_at, id limit 1;

  select * into member from team_members where business_owner_id = owner and user_id = owner;
  if found then
    update team_members
    set pin_code = coalesce(requested_pin, pin_code), job_role_id = coalesce(job_role_id, owner_role)
    where id = member.id and (requested_pin <> pin_code or job_role_id is null);
  else
    insert into team_members (business_owner_id, user_id, preferred_name, job_role_id, pin_code)
    values (
      owner, owner, coalesce((select nullif(trim(username), '') from profiles where id = owner), 'Owner'), owner_role,
      coalesce(requested_pin, generate_unique_pin(owner))
    )
    returning * into member;
  end if;
  return member.id;
end
$$;

create function public.ensure_owner_role_and_member(owner_user_id uuid) returns uuid
language sql set search_path = public, pg_temp as $$
  select ensure_owner_team_member(owner_user_id)
$$;

-- The active member with this PIN who may approve at this location: the owner anywhere, a manager where they work.
create function private.find_approver(owner uuid, pin text, at_location uuid) returns uuid language sql stable as $$
  select member.id
  from public.team_members member
  left join public.job_roles role on role.id = member.job_role_id and role.business_owner_id = owner
  where member.business_owner_id = owner and member.is_active and member.pin_code = pin and (
    member.user_id = owner or lower(trim(role.name)) = 'owner' or (
      (lower(trim(role.name)) = 'manager' or role.level >= 80)
      and (member.location_id is null or member.location_id = at_location)
    )
  )
$$;

-- A member of a location signs in there alone. When it is deleted, its members may work at all the others: nobody could
-- open a register any more.
create function private.release_staff() returns trigger language plpgsql as $$
begin
  update public.team_members set location_id = null where location_id = old.id;
  return null;
end
$$;
create trigger release_staff after update of is_active on public.pos_locations
  for each row when (old.is_active and not new.is_active) execute function private.release_staff();
create trigger release_staff_of_removed after delete on public.pos_locations
  for each row execute function private.release_staff();

-- A register that has not heard of it yet hires for the deleted location. Locked, so that a deletion at the same moment
-- waits for the new member, or the member for the deletion.
create function private.find_workplace() returns trigger language plpgsql as $$
declare
  is_open boolean;
begin
  select is_active into is_open from public.pos_locations where id = new.location_id for share;
  if not is_open then
    new.location_id := null;
  end if;
  return new;
end
$$;
create trigger find_workplace before insert or update of location_id on public.team_members
  for each row when (new.location_id is not null) execute function private.find_workplace();

create table public.team_member_sales (
  id uuid primary key default gen_random_uuid(),
  business_owner_id uuid not null default auth.uid(),
  team_member_id uuid not null references public.team_members (id) on delete cascade,
  session_id uuid,
  payment_id bigint,
  sale_amount numeric not null default 0,
  commission_rate numeric not null default 0,
  commission_amount numeric not null default 0,
  sale_date timestamptz not null default now()
);
call private.open_to_owners('team_member_sales', 'business_owner_id = (select auth.uid())');

grant execute on function
  public.generate_unique_pin, public.ensure_owner_team_member, public.ensure_owner_role_and_member
to authenticated;
