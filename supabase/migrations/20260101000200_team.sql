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

create table public.pos_shifts (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  name text not null,
  color text,
  start_time text,
  end_time text,
  is_overnight boolean not null default false,
  is_active boolean not null default true,
  location_id uuid references public.pos_locations (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_shifts (user_id);

create table public.clock_sessions (
  id uuid primary key default gen_random_uuid(),
  business_owner_id uuid not null default auth.uid(),
  team_member_id uuid references public.team_members (id) on delete set null,
  clock_in_time timestamptz not null,
  clock_out_time timestamptz,
  total_hours numeric,
  location_id uuid,
  notes text,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.clock_sessions (business_owner_id, is_active);
create index on public.clock_sessions (team_member_id);

create table public.shift_logs (
  id uuid primary key default gen_random_uuid(),
  business_owner_id uuid not null default auth.uid(),
  shift_id uuid references public.pos_shifts (id) on delete set null,
  team_member_id uuid references public.team_members (id) on delete set null,
  clock_session_id uuid,
  location_id uuid,
  clock_in_time timestamptz not null,
  clock_out_time timestamptz,
  scheduled_start text,
  scheduled_end text,
  actual_hours numeric,
  status text not null default 'active',
  notes text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.shift_logs (business_owner_id);
create index on public.shift_logs (clock_session_id);
create index on public.shift_logs (team_member_id, status);

create table public.clock_event_sync_receipts (
  event_id uuid primary key,
  business_owner_id uuid not null default auth.uid(),
  clock_session_id uuid,
  team_member_id uuid,
  location_id uuid,
  action text,
  event_time timestamptz,
  notes text,
  conflict_status text,
  status text not null default 'accepted',
  created_at timestamptz not null default now()
);
create index on public.clock_event_sync_receipts (business_owner_id);

create table public.shift_assignments (
  id uuid primary key default gen_random_uuid(),
  business_owner_id uuid not null default auth.uid(),
  team_member_id uuid not null references public.team_members (id) on delete cascade,
  shift_id uuid not null references public.pos_shifts (id) on delete cascade,
  is_active boolean not null default true,
  day_of_week integer,
  effective_from date not null default current_date,
  created_at timestamptz not null default now()
);
create index on public.shift_assignments (team_member_id);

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
create index on public.team_member_sales (team_member_id);
