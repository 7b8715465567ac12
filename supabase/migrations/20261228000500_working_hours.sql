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
call private.open_to_owners('pos_shifts');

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
call private.open_to_owners('shift_assignments', 'business_owner_id = (select auth.uid())');

create function public.get_assigned_shift_for_today(p_team_member_id uuid, p_location_id uuid default null)
returns table (
  shift_id uuid,
  shift_name text,
  shift_color text,
  start_time text,
  end_time text,
  is_overnight boolean,
  location_id uuid,
  location_name text
)
language plpgsql stable set search_path = public, pg_temp as $$
#variable_conflict use_column
declare
  owner uuid := private.caller();
  today date := private.business_day(
    now(),
    (select report_timezone from pos_locations where id = p_location_id and user_id = owner),
    (select report_day_cutoff from pos_locations where id = p_location_id and user_id = owner)
  );
begin
  return query
  select shift.id, shift.name, shift.color, shift.start_time, shift.end_time, shift.is_overnight, shift.location_id,
    place.name
  from shift_assignments assignment
  join pos_shifts shift on shift.id = assignment.shift_id
  left join pos_locations place on place.id = shift.location_id
  where assignment.business_owner_id = owner and assignment.team_member_id = p_team_member_id
    and assignment.is_active and assignment.effective_from <= today
    and coalesce(assignment.day_of_week, extract(dow from today)) = extract(dow from today)
  order by assignment.created_at desc, assignment.id limit 1;
end
$$;

-- Each register has a session of its own for whoever works there, and tells of it when it can. So a member's sessions
-- may overlap, and the news of them come in any order. What was worked follows from all of them:
--
-- * A minute counts once, at however many registers the member was clocked in.
-- * Whoever clocks out has left every register, and works on where they are next seen. A clock-out at a register that
--   the member had left before, for another one, ends nothing at the other one.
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
  updated_at timestamptz not null default now(),
  -- When the member was seen at the register after the clock-in: a PIN, a sale.
  seen_at timestamptz[] not null default '{}',
  -- Ended by a clock-out. A register that is signed out ends its own sessions and nobody's work.
  ends_work boolean not null default false
);
create index on public.clock_sessions (business_owner_id, is_active);
create index on public.clock_sessions (team_member_id);
alter table public.clock_sessions enable row level security;
create policy owner on public.clock_sessions to authenticated using (business_owner_id = (select auth.uid()));
grant select, insert, update, delete on public.clock_sessions to authenticated;
create trigger touch_row before update on public.clock_sessions
  for each row execute function private.touch_row();
create trigger drop_missing_refs before insert or update on public.clock_sessions
  for each row execute function private.drop_missing_refs('team_member_id', 'team_members');

-- When a session can matter to others. One that stays open for longer than a day was forgotten, perhaps with its
-- register: nobody can tell its hours.
create function private.reach(clocked_in timestamptz, clocked_out timestamptz, is_open boolean) returns tstzrange
language sql stable as $$
  select case
    when clocked_out is not null then tstzrange(clocked_in, greatest(clocked_in, clocked_out), '[]')
    when is_open then tstzrange(clocked_in, clocked_in + interval '24 hours', '[]')
  end
$$;

create function private.last_seen(clocked_in timestamptz, seen_at timestamptz[], until timestamptz)
returns timestamptz language sql immutable as $$
  select max(seen) from unnest(seen_at || clocked_in) seen where seen <= until
$$;

create function private.work_in(session public.clock_sessions) returns tstzmultirange language sql stable as $$
  select
    tstzmultirange(tstzrange(
      session.clock_in_time,
      case when session.clock_out_time is not null then greatest(session.clock_in_time, session.clock_out_time) end
    ))
    - coalesce(range_agg(tstzrange(elsewhere.clock_out_time, back.seen)), '{}')
  from public.clock_sessions elsewhere
  cross join lateral (
    select min(seen) as seen from unnest(session.seen_at) seen where seen > elsewhere.clock_out_time
  ) back
  where elsewhere.team_member_id = session.team_member_id and elsewhere.business_owner_id = session.business_owner_id
    and elsewhere.id <> session.id and elsewhere.ends_work
    and elsewhere.clock_out_time <@ private.reach(session.clock_in_time, session.clock_out_time, session.is_active)
    and private.last_seen(session.clock_in_time, session.seen_at, elsewhere.clock_out_time)
      <= private.last_seen(elsewhere.clock_in_time, elsewhere.seen_at, elsewhere.clock_out_time)
$$;

-- Two registers that tell of one member at once would not see each other's news.
create function private.take_turns() returns trigger language plpgsql as $$
begin
  perform from public.team_members where id = new.team_member_id for no key update;
  return new;
end
$$;
create trigger take_turns before insert on public.clock_sessions
  for each row execute function private.take_turns();

-- Works out the session that has changed, and those that it overlaps, directly or by others. Where nothing overlaps,
-- the hours stay as the register told them. What ended first counts first, so that news rarely change older hours.
create function private.settle_work() returns trigger language plpgsql as $$
begin
  if (
    new.team_member_id, new.clock_in_time, new.clock_out_time, new.total_hours, new.is_active, new.seen_at,
    new.ends_work
  ) is not distinct from (
    old.team_member_id, old.clock_in_time, old.clock_out_time, old.total_hours, old.is_active, old.seen_at,
    old.ends_work
  ) then
    return null;
  end if;

  with recursive linked (id, reach) as (
    select new.id, reach from unnest(array[
      private.reach(new.clock_in_time, new.clock_out_time, new.is_active),
      private.reach(old.clock_in_time, old.clock_out_time, old.is_active)
    ]) reach
    union
    select other.id, private.reach(clock_in_time, clock_out_time, is_active)
    from linked join public.clock_sessions other
      on private.reach(clock_in_time, clock_out_time, is_active) && linked.reach
    where other.team_member_id = new.team_member_id and other.business_owner_id = new.business_owner_id
  ),
  worked as materialized (
    select id, private.work_in(session) as work, coalesce(clock_out_time, clock_in_time) as told_end
    from public.clock_sessions session
    where id in (select id from linked) and exists (select from linked where id <> new.id)
      and (is_active or clock_out_time is not null)
  ),
  counted as (
    select id, work, told_end, work - coalesce((
      select range_agg(part) from worked earlier, unnest(earlier.work) part
      where not upper_inf(earlier.work) and (upper(earlier.work), earlier.id) < (upper(worked.work), worked.id)
    ), '{}') as own
    from worked
  ),
  settled as (
    select id, false as is_open, coalesce(upper(work), told_end) as until, (
      select round(coalesce(sum(extract(epoch from upper(part) - lower(part))), 0) / 3600, 2) from unnest(own) part
    ) as hours
    from counted where not upper_inf(work)
    union all
    select id, true, null, null from counted where upper_inf(work)
  )
  update public.clock_sessions session
  set is_active = is_open, clock_out_time = until, total_hours = hours
  from settled
  where session.id = settled.id and (is_active, clock_out_time, total_hours) is distinct from (is_open, until, hours);
  return null;
end
$$;
create trigger settle_work after insert or update on public.clock_sessions
  for each row when (pg_trigger_depth() = 0 and new.team_member_id is not null)
  execute function private.settle_work();

-- Every register that knows a session may send its end, and hours later: the earliest end wins, with its hours. One
-- that came from a clock-out elsewhere is worked out anew with whatever the session's own register tells. What is
-- worked out here is not held back by what the registers told.
create function private.keep_session_closed() returns trigger language plpgsql as $$
begin
  if exists (
    select from public.clock_sessions elsewhere
    where elsewhere.team_member_id = old.team_member_id and elsewhere.business_owner_id = old.business_owner_id
      and elsewhere.id <> old.id and elsewhere.ends_work and elsewhere.clock_out_time = old.clock_out_time
  ) then
    return new;
  end if;
  new.is_active := false;
  new.clock_in_time := greatest(new.clock_in_time, old.clock_in_time);
  if new.clock_out_time is null or new.clock_out_time >= old.clock_out_time then
    new.clock_out_time := old.clock_out_time;
    new.total_hours := old.total_hours;
    new.notes := old.notes;
    new.ends_work := old.ends_work;
  end if;
  return new;
end
$$;
create trigger keep_closed before update on public.clock_sessions
  for each row when (pg_trigger_depth() = 0 and (not old.is_active or old.clock_out_time is not null))
  execute function private.keep_session_closed();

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
create index on public.shift_logs (shift_id);
alter table public.shift_logs enable row level security;
create policy owner on public.shift_logs to authenticated using (business_owner_id = (select auth.uid()));
grant select, insert, update, delete on public.shift_logs to authenticated;
create trigger touch_row before update on public.shift_logs
  for each row execute function private.touch_row();
create trigger drop_missing_refs before insert or update on public.shift_logs
  for each row execute function private.drop_missing_refs(
    'team_member_id', 'team_members', 'shift_id', 'pos_shifts'
  );

create function private.keep_shift_log_closed() returns trigger language plpgsql as $$
begin
  new.status := 'completed';
  new.clock_in_time := greatest(new.clock_in_time, old.clock_in_time);
  if new.clock_out_time is null or new.clock_out_time >= old.clock_out_time then
    new.clock_out_time := old.clock_out_time;
    new.actual_hours := old.actual_hours;
    new.notes := old.notes;
  end if;
  return new;
end
$$;
create trigger keep_closed before update on public.shift_logs
  for each row when (pg_trigger_depth() = 0 and (old.status = 'completed' or old.clock_out_time is not null))
  execute function private.keep_shift_log_closed();

-- A shift log ends with its session and has its hours, whichever arrives first: the register that closes a session may
-- not have its log.
create function private.end_shift_logs() returns trigger language plpgsql as $$
begin
  update public.shift_logs
  set clock_out_time = new.clock_out_time, actual_hours = new.total_hours,
    status = case when new.clock_out_time is null then 'active' else 'completed' end
  where clock_session_id = new.id and business_owner_id = new.business_owner_id
    and (
      clock_out_time = old.clock_out_time
      or new.clock_out_time is not null and (clock_out_time is null or clock_out_time > new.clock_out_time)
    )
    and (clock_out_time, actual_hours) is distinct from (new.clock_out_time, new.total_hours);
  return null;
end
$$;
create trigger end_shift_logs after insert or update of clock_out_time, total_hours on public.clock_sessions
  for each row execute function private.end_shift_logs();

create function private.end_with_session() returns trigger language plpgsql as $$
declare
  session public.clock_sessions;
begin
  -- Locked, so that a clock-out at this very moment is either seen here or finds this log.
  select * into session from public.clock_sessions
  where id = new.clock_session_id and business_owner_id = new.business_owner_id for share;
  if session.clock_out_time <= coalesce(new.clock_out_time, 'infinity') then
    new.clock_out_time := session.clock_out_time;
    new.actual_hours := session.total_hours;
    new.status := 'completed';
  end if;
  return new;
end
$$;
create trigger end_with_session before insert on public.shift_logs
  for each row execute function private.end_with_session();

create function private.hours_between(start_time timestamptz, end_time timestamptz) returns numeric
language sql immutable as $$
  select round(extract(epoch from end_time - start_time) / 3600, 2)
$$;

create function public.get_active_shift_log(p_team_member_id uuid) returns table (
  id uuid,
  shift_id uuid,
  shift_name text,
  shift_color text,
  location_id uuid,
  clock_in_time timestamptz,
  scheduled_start text,
  scheduled_end text,
  status text,
  hours_worked numeric
)
language plpgsql stable set search_path = public, pg_temp as $$
#variable_conflict use_column
declare
  owner uuid := private.caller();
begin
  return query
  select log.id, log.shift_id, shift.name, shift.color, log.location_id, log.clock_in_time, log.scheduled_start,
    log.scheduled_end, log.status, private.hours_between(log.clock_in_time, now())
  from shift_logs log left join pos_shifts shift on shift.id = log.shift_id
  where log.business_owner_id = owner and log.team_member_id = p_team_member_id
    and log.status = 'active' and log.clock_out_time is null
  order by log.clock_in_time desc limit 1;
end
$$;

create function public.start_shift(
  p_team_member_id uuid,
  p_location_id uuid default null,
  p_shift_id uuid default null,
  p_notes text default null
) returns uuid
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller();
  log_id uuid;
  shift pos_shifts;
begin
  -- Locked, so that two calls at once start one shift.
  perform from team_members where id = p_team_member_id and business_owner_id = owner for no key update;
  if not found then
    raise exception 'Team member not found' using errcode = 'no_data_found';
  end if;
  select id into log_id from get_active_shift_log(p_team_member_id);
  if not found then
    select * into shift from pos_shifts where id = p_shift_id and user_id = owner;
    insert into shift_logs (
      business_owner_id, team_member_id, location_id, shift_id, notes, clock_in_time, scheduled_start, scheduled_end
    ) values (
      owner, p_team_member_id, p_location_id, shift.id, p_notes, now(), shift.start_time, shift.end_time
    )
    returning id into log_id;
  end if;
  return log_id;
end
$$;

create function public.end_shift(p_shift_log_id uuid) returns void
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller();
begin
  if not exists (select from shift_logs where id = p_shift_log_id and business_owner_id = owner) then
    raise exception 'Shift log not found' using errcode = 'no_data_found';
  end if;
  update shift_logs
  set clock_out_time = now(), actual_hours = private.hours_between(clock_in_time, now()), status = 'completed'
  where id = p_shift_log_id and business_owner_id = owner and clock_out_time is null;
end
$$;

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
call private.open_to_owners('clock_event_sync_receipts', 'business_owner_id = (select auth.uid())');
revoke insert, update, delete on public.clock_event_sync_receipts from authenticated;

-- Notes which clock-ins and clock-outs have arrived. Every row but a conflict counts as accepted on the device, so a
-- failure is raised, never answered.
create function public.sync_clock_events(p_events jsonb)
returns table (event_id uuid, status text, conflict_status text, error text)
language plpgsql security definer set search_path = public, pg_temp as $$
#variable_conflict use_column
declare
  owner uuid := private.caller();
  receipt clock_event_sync_receipts;
begin
  for receipt in
    select sent.* from jsonb_array_elements(private.unwrap(p_events)) with ordinality sent_event (value, position),
      private.read_row(null::clock_event_sync_receipts, value) sent
    order by position
  loop
    receipt.business_owner_id := owner;
    receipt.created_at := now();
    -- A member that was deleted since belongs to nobody.
    if exists (select from team_members where id = receipt.team_member_id and business_owner_id <> owner) then
      receipt.status := 'conflict';
      receipt.conflict_status := 'other_account';
    else
      receipt.status := 'accepted';
      receipt.conflict_status := null;
    end if;
    insert into clock_event_sync_receipts select receipt.* on conflict do nothing;
    return query select receipt.event_id, receipt.status, receipt.conflict_status, null::text;
  end loop;
end
$$;

grant execute on function
  public.get_assigned_shift_for_today, public.get_active_shift_log, public.start_shift, public.end_shift,
  public.sync_clock_events
to authenticated;
