-- What the hosted platform has before the first migration runs: roles, accounts, storage, realtime. Applied once,
-- like a migration: later changes belong into a file of their own.
create role anon nologin noinherit;
create role authenticated nologin noinherit;
create role service_role nologin noinherit bypassrls;

create schema auth;
grant usage on schema auth to anon, authenticated, service_role;

create table auth.users (
  id uuid primary key default gen_random_uuid(),
  email text,
  -- The address that takes the place of "email" once its owner has confirmed it.
  email_change text,
  encrypted_password text,
  email_confirmed_at timestamptz,
  raw_user_meta_data jsonb not null default '{}',
  raw_app_meta_data jsonb not null default '{}',
  last_sign_in_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create unique index users_email_key on auth.users (lower(email));

create table auth.sessions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  method text not null,
  created_at timestamptz not null default now()
);
create index on auth.sessions (user_id);

-- A session's refresh tokens form a chain: each use adds the next one.
create table auth.refresh_tokens (
  token text primary key,
  session_id uuid not null references auth.sessions (id) on delete cascade,
  parent text,
  used boolean not null default false
);
create index on auth.refresh_tokens (session_id);

-- Mailed codes and links: one of a purpose is valid at a time.
create table auth.one_time_tokens (
  user_id uuid not null references auth.users (id) on delete cascade,
  purpose text not null,
  token_hash text not null,
  code_challenge text,
  code_challenge_method text,
  created_at timestamptz not null default now(),
  primary key (user_id, purpose)
);
create index on auth.one_time_tokens (token_hash);

-- Codes that a visited link hands to the app, for it to exchange for a session.
create table auth.flow_state (
  auth_code uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  code_challenge text not null,
  code_challenge_method text not null,
  created_at timestamptz not null default now()
);

create function auth.jwt() returns jsonb language sql stable as $$
  select coalesce(nullif(current_setting('request.jwt.claims', true), ''), '{}')::jsonb
$$;
create function auth.uid() returns uuid language sql stable as $$
  select nullif(auth.jwt() ->> 'sub', '')::uuid
$$;
create function auth.role() returns text language sql stable as $$
  select auth.jwt() ->> 'role'
$$;

create schema storage;
grant usage on schema storage to anon, authenticated, service_role;

create table storage.buckets (
  id text primary key,
  name text not null unique,
  public boolean not null default false,
  file_size_limit bigint,
  allowed_mime_types text[],
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create table storage.objects (
  id uuid primary key default gen_random_uuid(),
  bucket_id text not null references storage.buckets (id),
  name text not null,
  owner uuid,
  owner_id text,
  metadata jsonb,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (bucket_id, name)
);
alter table storage.buckets enable row level security;
alter table storage.objects enable row level security;
grant all on storage.buckets, storage.objects to anon, authenticated, service_role;

create function storage.foldername(name text) returns text[] language sql immutable as $$
  select (string_to_array(name, '/'))[1 : array_length(string_to_array(name, '/'), 1) - 1]
$$;
create function storage.filename(name text) returns text language sql immutable as $$
  select (string_to_array(name, '/'))[array_length(string_to_array(name, '/'), 1)]
$$;

-- The hosted project grants its roles everything in "public"; migrations take back what they must.
grant usage on schema public to anon, authenticated, service_role;
alter default privileges in schema public grant all on tables to anon, authenticated, service_role;
alter default privileges in schema public grant all on sequences to anon, authenticated, service_role;
alter default privileges in schema public grant execute on functions to anon, authenticated, service_role;

create publication supabase_realtime;

-- Change feeds. The server writes into "listened" which tables somebody follows: only their changes are kept,
-- until it has passed them on.
create schema realtime;
create table realtime.listened (relation oid primary key);
create unlogged table realtime.changes (
  id bigint generated always as identity primary key,
  relation oid not null,
  type text not null,
  record jsonb not null,
  committed_at timestamptz not null default now()
);

create function realtime.log_changes() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from realtime.listened where relation = tg_relid) then
    insert into realtime.changes (relation, type, record) select tg_relid, tg_op, to_jsonb(changed) from changed;
    if found then
      perform pg_notify('realtime', '');
    end if;
  end if;
  return null;
end
$$;
