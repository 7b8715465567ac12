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

grant execute on function
  public.generate_unique_pin, public.ensure_owner_team_member, public.ensure_owner_role_and_member,
  public.sync_clock_events, public.get_active_shift_log, public.start_shift, public.end_shift,
  public.get_assigned_shift_for_today
to authenticated;
