-- Every register that knows a session may send its end, and hours later: the earliest end wins, with its hours.
create function private.keep_session_closed() returns trigger language plpgsql as $$
begin
  new.is_active := false;
  new.clock_in_time := greatest(new.clock_in_time, old.clock_in_time);
  if new.clock_out_time is null or new.clock_out_time >= old.clock_out_time then
    new.clock_out_time := old.clock_out_time;
    new.total_hours := old.total_hours;
    new.notes := old.notes;
  end if;
  return new;
end
$$;
create trigger keep_closed before update on public.clock_sessions
  for each row when (not old.is_active or old.clock_out_time is not null)
  execute function private.keep_session_closed();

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
  for each row when (old.status = 'completed' or old.clock_out_time is not null)
  execute function private.keep_shift_log_closed();

-- A shift log ends with its session, whichever arrives first: the register that closes a session may not have its log.
create function private.end_shift_logs() returns trigger language plpgsql as $$
begin
  update public.shift_logs
  set clock_out_time = new.clock_out_time, actual_hours = new.total_hours, status = 'completed'
  where clock_session_id = new.id and business_owner_id = new.business_owner_id
    and (clock_out_time is null or clock_out_time > new.clock_out_time);
  return null;
end
$$;
create trigger end_shift_logs after insert or update of clock_out_time on public.clock_sessions
  for each row when (new.clock_out_time is not null) execute function private.end_shift_logs();

create function private.end_with_session() returns trigger language plpgsql as $$
declare
  session public.clock_sessions;
begin
  -- Locked, so that a clock-out at this very moment is either seen here or finds this log.
  select * into session from public.clock_sessions
  where id = new.clock_session_id and business_owner_id = new.business_owner_id for share;
  if session.clock_out_time < coalesce(new.clock_out_time, 'infinity') then
    new.clock_out_time := session.clock_out_time;
    new.actual_hours := session.total_hours;
    new.status := 'completed';
  end if;
  return new;
end
$$;
create trigger end_with_session before insert on public.shift_logs
  for each row execute function private.end_with_session();
