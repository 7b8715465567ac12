create table public.pos_devices (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  device_uid text not null,
  location_id uuid,
  device_name text,
  model text,
  manufacturer text,
  brand text,
  os_name text,
  os_version text,
  platform text,
  app_version text,
  app_build text,
  imei text,
  serial_number text,
  ip_address text,
  is_online boolean not null default true,
  last_seen_at timestamptz not null default now(),
  last_active_at timestamptz not null default now(),
  metadata jsonb not null default '{}',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (user_id, device_uid)
);
call private.open_to_owners('pos_devices');

create table public.pos_push_tokens (
  token text primary key,
  user_id uuid not null default auth.uid(),
  platform text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_push_tokens (user_id);
call private.open_to_owners('pos_push_tokens');

-- Definer, because a device that changes hands brings a token which still belongs to the account before.
create function private.take_push_token() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  delete from pos_push_tokens where token = new.token and user_id <> new.user_id;
  return new;
end
$$;
create trigger take_push_token before insert on public.pos_push_tokens
  for each row execute function private.take_push_token();

create table public.kds_push_tokens (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  token text not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.kds_push_tokens (user_id);
call private.open_to_owners('kds_push_tokens');

-- Notices and mails

create table public.user_notifications (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  event_key text not null,
  source_app text,
  category text,
  title text,
  message text,
  payload jsonb not null default '{}',
  read_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  -- A notice is read where it was received: another location has its own.
  location_id uuid,
  unique (user_id, event_key)
);
create index on public.user_notifications (user_id, created_at desc);
call private.open_to_owners('user_notifications');

create table public.app_broadcast_notifications (
  id uuid primary key default gen_random_uuid(),
  title text,
  message text,
  category text,
  target_app text not null default 'all',
  target_user_id uuid,
  is_active boolean not null default true,
  starts_at timestamptz not null default now(),
  expires_at timestamptz,
  created_at timestamptz not null default now()
);
call private.open_to_owners(
  'app_broadcast_notifications', 'target_user_id is null or target_user_id = (select auth.uid())'
);
revoke insert, update, delete on public.app_broadcast_notifications from authenticated;

-- Counts the mails of an account for their hourly limit.
create table public.email_log (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null,
  recipient text not null,
  created_at timestamptz not null default now()
);
create index on public.email_log (user_id, created_at);
alter table public.email_log enable row level security;
