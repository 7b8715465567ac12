-- Each register has a session of its own for whoever works there, and tells of it when it can. So a member's sessions
-- may overlap, and the news of them come in any order. What was worked follows from all of them:
--
-- * A minute counts once, at however many registers the member was clocked in.
-- * Whoever clocks out has left every register, and works on where they are next seen. A clock-out at a register that
--   the member had left before, for another one, ends nothing at the other one.
alter table public.clock_sessions
  -- When the member was seen at the register after the clock-in: a PIN, a sale.
  add column seen_at timestamptz[] not null default '{}',
  -- Ended by a clock-out. A register that is signed out ends its own sessions and nobody's work.
  add column ends_work boolean not null default false;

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

-- The earliest end that a register tells wins, as before. One that came from a clock-out elsewhere is worked out anew
-- with whatever the session's own register tells.
create or replace function private.keep_session_closed() returns trigger language plpgsql as $$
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

-- What is worked out here is not held back by what the registers told.
drop trigger keep_closed on public.clock_sessions;
create trigger keep_closed before update on public.clock_sessions
  for each row when (pg_trigger_depth() = 0 and (not old.is_active or old.clock_out_time is not null))
  execute function private.keep_session_closed();
drop trigger keep_closed on public.shift_logs;
create trigger keep_closed before update on public.shift_logs
  for each row when (pg_trigger_depth() = 0 and (old.status = 'completed' or old.clock_out_time is not null))
  execute function private.keep_shift_log_closed();

-- A shift log ends with its session and has its hours, whichever arrives first.
create or replace function private.end_shift_logs() returns trigger language plpgsql as $$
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
drop trigger end_shift_logs on public.clock_sessions;
create trigger end_shift_logs after insert or update of clock_out_time, total_hours on public.clock_sessions
  for each row execute function private.end_shift_logs();

create or replace function private.end_with_session() returns trigger language plpgsql as $$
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
