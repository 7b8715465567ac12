create function private.ticket_bundle(ticket_id uuid) returns jsonb language sql stable as $$
  select jsonb_build_object('ticket', to_jsonb(ticket), 'items', coalesce((
    select jsonb_agg(to_jsonb(line) order by line_no) from public.saved_order_items line
    where saved_order_id = ticket_id
  ), '[]'))
  from public.saved_orders ticket where id = ticket_id
$$;

create function private.lines_total(ticket_id uuid) returns numeric language sql stable as $$
  select coalesce(sum(total_price), 0) from public.saved_order_items where saved_order_id = ticket_id
$$;

-- Writes a whole ticket: the columns that were sent, and exactly the lines that were sent. Safe to repeat.
create function public.save_ticket_with_items(p_ticket jsonb, p_items jsonb default '[]') returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller();
  ticket_id uuid := (private.read_row(null::saved_orders, p_ticket)).id;
  is_new boolean;
  stored saved_orders;
  sent saved_orders;
  lines saved_order_items[];
  given saved_order_items;
begin
  if ticket_id is null then
    raise exception 'A ticket needs an "id"' using errcode = 'invalid_parameter_value';
  end if;
  insert into saved_orders (id, user_id) values (ticket_id, owner) on conflict do nothing;
  is_new := found;
  select * into stored from saved_orders where id = ticket_id and user_id = owner for update;
  if not found then
    raise exception 'Ticket belongs to another account' using errcode = 'insufficient_privilege';
  end if;

  sent := private.read_row(stored, p_ticket);
  if sent.status = 'void' then
    sent.status := 'voided';
  end if;
  -- Its money is in, or its guests have gone.
  if stored.status in ('completed', 'voided', 'void') and sent.status in ('active', 'scheduled') then
    raise exception 'Ticket is already % and cannot be reopened',
      case stored.status when 'completed' then 'completed' else 'voided' end;
  end if;
  if stored.status = 'completed' and sent.status = 'voided' then
    raise exception 'Ticket is already completed and cannot be voided';
  end if;
  if not is_new then
    sent.created_at := stored.created_at;
  end if;
  -- A device's copy may be behind: the larger count wins, with the times that belong to it.
  if sent.bill_print_count <= stored.bill_print_count then
    sent.bill_print_count := stored.bill_print_count;
    sent.first_bill_printed_at := stored.first_bill_printed_at;
    sent.last_bill_printed_at := stored.last_bill_printed_at;
    sent.last_bill_printed_by := stored.last_bill_printed_by;
  end if;

  update saved_orders set
    location_id = sent.location_id,
    customer_id = sent.customer_id,
    table_id = sent.table_id,
    status = sent.status,
    ticket_name = sent.ticket_name,
    ticket_code = sent.ticket_code,
    notes = sent.notes,
    ticket_source = sent.ticket_source,
    total_amount = sent.total_amount,
    discount_amount = sent.discount_amount,
    assigned_to = sent.assigned_to,
    created_by = sent.created_by,
    completed_by = sent.completed_by,
    completed_at = sent.completed_at,
    voided_at = sent.voided_at,
    voided_by = sent.voided_by,
    void_reason_code = sent.void_reason_code,
    void_reason_note = sent.void_reason_note,
    bill_print_count = sent.bill_print_count,
    first_bill_printed_at = sent.first_bill_printed_at,
    last_bill_printed_at = sent.last_bill_printed_at,
    last_bill_printed_by = sent.last_bill_printed_by,
    action_authorization_id = sent.action_authorization_id,
    created_at = sent.created_at,
    updated_at = sent.updated_at
  where id = ticket_id;

  select coalesce(array_agg(line order by position), '{}') into lines
  from jsonb_array_elements(private.unwrap(p_items)) with ordinality sent_line (value, position),
    private.read_row(null::saved_order_items, value || jsonb_build_object(
      'saved_order_id', ticket_id,
      'location_id', coalesce(nullif(value ->> 'location_id', ''), sent.location_id::text)
    )) line;
  -- A merge carries lines over from another ticket under their ids. As an array, they are found by the index; with
  -- "in (select ...)" the lines of every shop are read.
  delete from saved_order_items where saved_order_id = ticket_id or id = any (array(select id from unnest(lines)));
  foreach given in array lines loop
    insert into saved_order_items overriding user value select given.* on conflict do nothing;
    -- Another account has taken the id. Refused, the ticket could never be saved again.
    if not found then
      given.id := gen_random_uuid();
      insert into saved_order_items overriding user value select given.*;
    end if;
  end loop;

  return private.ticket_bundle(ticket_id);
end
$$;

-- Lines of the same thing, ordered in the same way, become one.
create function private.merge_key(line public.saved_order_items) returns text[] language sql stable as $$
  select array[line.item_id::text, line.variation_id::text, coalesce(line.note, '')] || array(
    select coalesce(modifier ->> 'option_id', '')
    from jsonb_path_query(private.unwrap(line.modifiers), '$[*]') modifier order by 1
  )
$$;

create function public.merge_tickets(p_target_id uuid, p_source_id uuid, p_voided_by uuid default null) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller();
  target saved_orders;
  source saved_orders;
  moved saved_order_items;
  joined uuid;
begin
  if p_target_id = p_source_id then
    raise exception 'Cannot merge a ticket into itself';
  end if;
  -- In the order of ids, so that two merges of the same tickets cannot block each other.
  perform from saved_orders where id in (p_target_id, p_source_id) and user_id = owner order by id for update;
  select * into target from saved_orders where id = p_target_id and user_id = owner;
  select * into source from saved_orders where id = p_source_id and user_id = owner;
  if target.id is null or source.id is null then
    raise exception 'Ticket not found' using errcode = 'no_data_found';
  end if;
  if target.status <> 'active' or source.status <> 'active' then
    raise exception 'Only active tickets can be merged';
  end if;
  if target.location_id is distinct from source.location_id then
    raise exception 'Tickets must belong to the same business and location';
  end if;

  for moved in select * from saved_order_items where saved_order_id = source.id order by line_no loop
    select id into joined from saved_order_items line
    where saved_order_id = target.id and private.merge_key(line) = private.merge_key(moved)
    order by line_no limit 1;
    if found then
      update saved_order_items
      set quantity = quantity + moved.quantity, total_price = total_price + moved.total_price,
        is_new = true, status = 'pending'
      where id = joined;
      delete from saved_order_items where id = moved.id;
    else
      update saved_order_items
      set saved_order_id = target.id, line_no = default, is_new = true, status = 'pending'
      where id = moved.id;
    end if;
  end loop;

  update saved_orders
  set total_amount = greatest(0, private.lines_total(target.id) - discount_amount), updated_at = now()
  where id = target.id;
  update saved_orders
  set status = 'voided', void_reason_code = 'merged', voided_by = p_voided_by, voided_at = now(),
    void_reason_note = 'Merged into ticket ' || coalesce(nullif(target.ticket_code, ''), left(target.id::text, 8)),
    total_amount = 0, updated_at = now()
  where id = source.id;
  return jsonb_build_object(
    'target', private.ticket_bundle(target.id), 'source', private.ticket_bundle(source.id)
  );
end
$$;

create function public.split_ticket(
  p_ticket_id uuid,
  p_moves jsonb,
  p_new_ticket_name text default null,
  p_created_by uuid default null,
  p_new_ticket_id uuid default null
) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller();
  source saved_orders;
  new_id uuid := coalesce(p_new_ticket_id, gen_random_uuid());
  move saved_order_items;
  line saved_order_items;
  rest numeric;
begin
  select * into source from saved_orders where id = p_ticket_id and user_id = owner for update;
  insert into saved_orders (
    id, user_id, location_id, customer_id, ticket_source, ticket_name, ticket_code, assigned_to, created_by
  ) values (
    new_id, owner, source.location_id, source.customer_id, coalesce(source.ticket_source, 'pos'),
    nullif(p_new_ticket_name, ''),
    upper(
      coalesce(nullif(left(regexp_replace(source.location_id::text, '[^a-zA-Z0-9]', '', 'g'), 3), ''), 'LOC')
      || replace(new_id::text, '-', '')
    ),
    source.assigned_to, coalesce(p_created_by, source.created_by)
  ) on conflict do nothing;
  if not found then
    raise exception 'Destination ticket already exists';
  end if;
  if source.id is null then
    raise exception 'Ticket not found' using errcode = 'no_data_found';
  end if;
  if source.status <> 'active' then
    raise exception 'Only active tickets can be split';
  end if;

  for move in
    select sent.* from jsonb_array_elements(private.unwrap(p_moves)) with ordinality sent_move (value, position),
      private.read_row(null::saved_order_items, value) sent
    where sent.quantity > 0 order by position
  loop
    select * into line from saved_order_items
    where saved_order_id = source.id and (id = move.id or move.id is null
      and (item_id, variation_id, coalesce(note, ''))
        is not distinct from (move.item_id, move.variation_id, coalesce(move.note, '')))
    order by line_no limit 1;
    if not found then
      raise exception 'Split move references a missing ticket item';
    end if;
    rest := line.quantity - move.quantity;
    if rest < 0 then
      raise exception 'Cannot move more quantity than exists on the ticket';
    end if;
    if rest = 0 then
      delete from saved_order_items where id = line.id;
    else
      update saved_order_items
      set quantity = rest, total_price = round(line.total_price * rest / line.quantity, 2)
      where id = line.id;
    end if;
    line.id := gen_random_uuid();
    line.saved_order_id := new_id;
    line.total_price := round(line.total_price * move.quantity / line.quantity, 2);
    line.quantity := move.quantity;
    line.is_new := false;
    insert into saved_order_items overriding user value select line.*;
  end loop;

  if private.lines_total(new_id) <= 0 then
    raise exception 'At least one item quantity must be moved';
  end if;
  if not exists (select from saved_order_items where saved_order_id = source.id and quantity > 0) then
    raise exception 'Split must leave at least one item on the original ticket';
  end if;
  update saved_orders set total_amount = private.lines_total(new_id) where id = new_id;
  update saved_orders
  set total_amount = greatest(0, private.lines_total(source.id) - discount_amount), updated_at = now()
  where id = source.id;
  return jsonb_build_object(
    'source', private.ticket_bundle(source.id), 'new_ticket', private.ticket_bundle(new_id)
  );
end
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

-- Counted when it is allowed, whether or not the printer then works.
create function private.count_bill_print(ticket_id uuid, owner uuid, printed_at timestamptz, approver uuid)
returns void language sql as $$
  update public.saved_orders set
    bill_print_count = bill_print_count + 1,
    first_bill_printed_at = least(first_bill_printed_at, printed_at),
    last_bill_printed_at = greatest(last_bill_printed_at, printed_at),
    last_bill_printed_by = case when last_bill_printed_at > printed_at then last_bill_printed_by else approver end
  where id = ticket_id and user_id = owner
$$;

create function public.authorize_ticket_action(
  p_ticket_id uuid,
  p_action text,
  p_pin text default null,
  p_idempotency_key text default null
) returns table (event_id uuid, approved_by uuid, bill_print_count integer)
language plpgsql security definer set search_path = public, pg_temp as $$
#variable_conflict use_column
declare
  owner uuid := private.caller();
  key text := coalesce(nullif(p_idempotency_key, ''), gen_random_uuid()::text);
  ticket saved_orders;
  policy location_ticket_action_policies;
  event ticket_action_events;
  needs_approver boolean;
  approver uuid;
begin
  if p_action is null or p_action not in ('bill_print', 'ticket_print', 'add_items') then
    raise exception 'Unknown ticket action' using errcode = 'invalid_parameter_value';
  end if;
  select * into ticket from saved_orders where id = p_ticket_id and user_id = owner for update;
  if not found then
    raise exception 'Ticket not found' using errcode = 'no_data_found';
  end if;

  select * into event from ticket_action_events where user_id = owner and idempotency_key = key;
  if not found then
    select * into policy from location_ticket_action_policies
    where location_id = (select id from pos_locations where id = ticket.location_id and user_id = owner);
    needs_approver := case p_action
      when 'bill_print' then ticket.bill_print_count > 0 and coalesce(policy.require_bill_reprint_override, false)
      when 'ticket_print' then coalesce(policy.require_ticket_print_override, false)
      when 'add_items' then ticket.bill_print_count > 0 and coalesce(policy.require_add_items_override, true)
    end;
    if needs_approver then
      approver := private.find_approver(owner, p_pin, ticket.location_id);
      if approver is null then
        raise exception 'Owner or manager override required';
      end if;
    end if;
    insert into ticket_action_events (
      user_id, idempotency_key, ticket_id, location_id, approved_by, action, policy_version
    ) values (
      owner, key, ticket.id, ticket.location_id, approver, p_action, coalesce(policy.version, 0)
    ) returning * into event;
    if p_action = 'bill_print' then
      perform private.count_bill_print(ticket.id, owner, now(), approver);
    end if;
  end if;
  return query
    select event.id, event.approved_by, saved_orders.bill_print_count from saved_orders where id = ticket.id;
end
$$;

create function public.complete_ticket_action_event(p_event_id uuid, p_status text, p_error_message text default null)
returns void
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller();
begin
  update ticket_action_events set status = p_status, error_message = p_error_message
  where id = p_event_id and user_id = owner and p_status in ('succeeded', 'failed');
end
$$;

-- A refusal is final for the device: its event would be lost.
create function public.sync_offline_ticket_action_event(p_event jsonb) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  event ticket_action_events := private.read_row(null::ticket_action_events, p_event);
begin
  event.id := coalesce(event.id, gen_random_uuid());
  event.user_id := private.caller();
  event.idempotency_key := coalesce(event.idempotency_key, event.id::text);
  event.status := coalesce(event.status, 'authorized');
  event.was_offline := true;
  event.occurred_at := coalesce(event.occurred_at, now());
  event.updated_at := now();
  insert into ticket_action_events select event.* on conflict do nothing;
  if found and event.action = 'bill_print' then
    perform private.count_bill_print(event.ticket_id, event.user_id, event.occurred_at, event.approved_by);
  end if;
end
$$;

create function public.update_location_ticket_action_policy(
  p_location_id uuid,
  p_require_bill_reprint_override boolean,
  p_require_ticket_print_override boolean,
  p_require_add_items_override boolean,
  p_pin text
) returns location_ticket_action_policies
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller();
  policy location_ticket_action_policies;
begin
  if not exists (select from pos_locations where id = p_location_id and user_id = owner) then
    raise exception 'Location not found' using errcode = 'no_data_found';
  end if;
  if private.find_approver(owner, p_pin, p_location_id) is null then
    raise exception 'Invalid owner or manager PIN';
  end if;
  insert into location_ticket_action_policies as stored (
    location_id, require_bill_reprint_override, require_ticket_print_override, require_add_items_override
  ) values (
    p_location_id, p_require_bill_reprint_override, p_require_ticket_print_override, p_require_add_items_override
  )
  on conflict (location_id) do update set
    version = stored.version + 1,
    require_bill_reprint_override = excluded.require_bill_reprint_override,
    require_ticket_print_override = excluded.require_ticket_print_override,
    require_add_items_override = excluded.require_add_items_override,
    updated_at = now()
  returning * into policy;
  return policy;
end
$$;

grant execute on function
  public.save_ticket_with_items, public.merge_tickets, public.split_ticket, public.authorize_ticket_action,
  public.complete_ticket_action_event, public.sync_offline_ticket_action_event,
  public.update_location_ticket_action_policy
to authenticated;
