-- Several registers work on one ticket, and each changes only what it knows. A change says what was loaded and what has
-- become of it; what is there now decides the rest. Whatever a register has never seen stays.

-- The changes that were made, so that none is made twice. "lines" is what a register had on its screen: it works on
-- from there when the answer was lost.
create table public.ticket_changes (
  user_id uuid not null default auth.uid(),
  id uuid not null,
  lines jsonb,
  created_at timestamptz not null default now(),
  primary key (user_id, id)
);
create index on public.ticket_changes (user_id, created_at);
call private.open_to_owners('ticket_changes');

-- The changes of one business take turns: they may touch several tickets, in any order.
create function private.lock_tickets() returns uuid language plpgsql as $$
declare
  owner uuid := private.caller();
begin
  perform pg_advisory_xact_lock(hashtextextended('tickets of ' || owner, 0));
  return owner;
end
$$;

-- False when the change was made before. A device may be away for weeks, but not for a season.
create function private.note_change(owner uuid, change_id uuid, lines jsonb default null) returns boolean
language plpgsql as $$
begin
  if change_id is null then
    return true;
  end if;
  delete from public.ticket_changes where user_id = owner and created_at < now() - interval '120 days';
  insert into public.ticket_changes (user_id, id, lines) values (owner, change_id, lines) on conflict do nothing;
  return found;
end
$$;

-- Tickets between which lines have moved, or were meant to.
create table public.ticket_links (
  ticket_id uuid not null references public.saved_orders (id) on delete cascade,
  linked_id uuid not null references public.saved_orders (id) on delete cascade,
  user_id uuid not null default auth.uid(),
  primary key (ticket_id, linked_id)
);
call private.open_to_owners('ticket_links');

create function private.link_tickets(one uuid, other uuid, owner uuid) returns void language sql as $$
  insert into public.ticket_links (ticket_id, linked_id, user_id) values (one, other, owner) on conflict do nothing
$$;

-- The ticket itself first, then all between which its lines may have moved: the newest first, since that is where units
-- have gone that the ticket once had.
create function private.ticket_family(ticket uuid) returns uuid[] language sql stable as $$
  with recursive family (id) as (
    values (ticket)
    union
    select case when link.ticket_id = family.id then link.linked_id else link.ticket_id end
    from family join public.ticket_links link on family.id in (link.ticket_id, link.linked_id)
  )
  select array_agg(id order by id <> ticket, created_at desc, id) from family left join public.saved_orders using (id)
$$;

create function private.open_family(ticket uuid) returns uuid[] language sql stable as $$
  select coalesce(array_agg(member order by position), '{}')
  from unnest(private.ticket_family(ticket)) with ordinality family (member, position)
  join public.saved_orders on id = member
  where not private.is_closed(status)
$$;

-- Where the ticket's lines are by now.
create function private.find_live_ticket(ticket uuid) returns public.saved_orders language plpgsql stable as $$
declare
  found_ticket public.saved_orders;
begin
  select * into found_ticket from public.saved_orders where id = ticket;
  while found_ticket.status = 'voided' and found_ticket.merged_into is not null loop
    select * into found_ticket from public.saved_orders where id = found_ticket.merged_into;
  end loop;
  return found_ticket;
end
$$;

-- For what was ordered on a ticket that is closed: an open one of the same name, table and customer.
create function private.continue_ticket(closed public.saved_orders, reuses boolean default true) returns uuid
language plpgsql as $$
declare
  next_id uuid;
begin
  select id into next_id from public.saved_orders
  where reuses and continues = closed.id and not private.is_closed(status) order by created_at limit 1;
  if found then
    return next_id;
  end if;
  next_id := gen_random_uuid();
  insert into public.saved_orders (
    id, user_id, location_id, customer_id, table_id, ticket_source, ticket_name, ticket_code, assigned_to, created_by,
    continues
  ) values (
    next_id, closed.user_id, closed.location_id, closed.customer_id, closed.table_id, closed.ticket_source,
    closed.ticket_name, private.ticket_code(next_id, closed.location_id), closed.assigned_to, closed.created_by,
    closed.id
  );
  perform private.link_tickets(closed.id, next_id, closed.user_id);
  return next_id;
end
$$;

-- Lines

-- A register knows a line by its id, and may tell late what it did to it. Where the line's units got another id, its
-- trail says which: nobody guesses by equal dishes or notes, which may be another guest's.
create table public.line_trails (
  line_id uuid not null,
  next_id uuid not null,
  -- Split off, for another guest.
  is_apart boolean not null,
  user_id uuid not null default auth.uid(),
  created_at timestamptz not null default now(),
  primary key (user_id, line_id, next_id)
);
create index on public.line_trails (user_id, created_at);
call private.open_to_owners('line_trails');

-- As long as changes are remembered.
create function private.note_trail(line uuid, next uuid, is_apart boolean default false) returns void language plpgsql as $$
declare
  owner uuid := private.caller();
begin
  if line <> next then
    delete from public.line_trails where user_id = owner and created_at < now() - interval '120 days';
    insert into public.line_trails (line_id, next_id, is_apart, user_id) values (line, next, is_apart, owner)
    on conflict do nothing;
  end if;
end
$$;

-- The line itself, and all in which units of it may be.
create function private.trail_of(line uuid) returns table (id uuid, is_apart boolean) language sql stable as $$
  with recursive trail (id, is_apart) as (
    select line, false
    union
    select step.next_id, trail.is_apart or step.is_apart
    from trail join public.line_trails step on step.line_id = trail.id and step.user_id = (select auth.uid())
  )
  select id, bool_and(is_apart) from trail group by id
$$;

-- Lines of the same thing, ordered in the same way, become one.
create function private.merge_key(line public.saved_order_items) returns text[] language sql stable as $$
  select array[line.item_id::text, line.variation_id::text, coalesce(line.note, '')] || array(
    select coalesce(modifier ->> 'option_id', '') || '*' || coalesce(modifier ->> 'quantity', '1')
    from jsonb_path_query(private.unwrap(line.modifiers), '$[*]') modifier order by 1
  )
$$;

create function private.part_of(line public.saved_order_items, units numeric) returns public.saved_order_items
language plpgsql immutable as $$
begin
  line.total_price := round(line.total_price * units / nullif(line.quantity, 0), 2);
  line.quantity := units;
  return line;
end
$$;

-- So many units as a line of their own, that is known to come from this one.
create function private.split_line(line public.saved_order_items, units numeric) returns public.saved_order_items
language plpgsql as $$
declare
  known_as uuid := line.id;
begin
  line := private.part_of(line, units);
  line.origin_id := coalesce(line.origin_id, line.id);
  line.id := gen_random_uuid();
  perform private.note_trail(known_as, line.id);
  return line;
end
$$;

-- Registers know the line by this id. What is left under it elsewhere goes on under another.
create function private.add_line(line public.saved_order_items) returns void language plpgsql as $$
declare
  rest_id uuid;
begin
  update public.saved_order_items set id = gen_random_uuid(), origin_id = coalesce(origin_id, id)
  where id = line.id returning id into rest_id;
  if found then
    perform private.note_trail(line.id, rest_id);
  end if;
  insert into public.saved_order_items overriding user value select line.* on conflict do nothing;
  if not found then
    -- Another account has taken it. Refused, the ticket could never be saved again.
    rest_id := line.id;
    line.id := gen_random_uuid();
    perform private.note_trail(rest_id, line.id);
    insert into public.saved_order_items overriding user value select line.*;
  end if;
end
$$;

-- What was taken off a ticket, so that a payment which comes late finds it here. Without this it would take the units
-- from a ticket that was voided.
create table public.taken_off_lines (
  id bigint generated always as identity primary key,
  ticket_id uuid not null references public.saved_orders (id) on delete cascade,
  user_id uuid not null default auth.uid(),
  line jsonb not null,
  created_at timestamptz not null default now()
);
create index on public.taken_off_lines (user_id, created_at);
call private.open_to_owners('taken_off_lines');

-- As long as changes are remembered.
create function private.note_taken_off(line public.saved_order_items, units numeric) returns void language plpgsql as $$
declare
  owner uuid := private.caller();
begin
  if units > 0 then
    delete from public.taken_off_lines where user_id = owner and created_at < now() - interval '120 days';
    insert into public.taken_off_lines (ticket_id, user_id, line)
    values (line.saved_order_id, owner, to_jsonb(private.part_of(line, units)));
  end if;
end
$$;

-- Takes so many units of the line, as a register knows it, off these tickets. They go on as the next line, or are taken
-- off for good. Answers how many there were.
create function private.take_units(
  tickets uuid[], wanted public.saved_order_items, units numeric, next_id uuid default null, is_apart boolean default false,
  -- These are meant, whatever became of others: they are paid, or were read just now.
  is_certain boolean default false
) returns numeric language plpgsql as $$
declare
  closed numeric := 0;
  line public.saved_order_items;
  part numeric;
  taken numeric := 0;
begin
  if not is_certain then
    -- What is paid or voided by now may be what was meant, so no more than the others can be.
    select coalesce(sum(quantity), 0) into closed
    from private.trail_of(wanted.id) trail
    join public.saved_order_items stored using (id)
    join public.saved_orders ticket on ticket.id = saved_order_id
    where not trail.is_apart and private.is_closed(ticket.status);
    units := least(units, wanted.quantity - closed);
  end if;
  for line in
    select stored.*
    from private.trail_of(wanted.id) trail join public.saved_order_items stored using (id)
    where saved_order_id = any (tickets) and quantity > 0 and (closed = 0 or not trail.is_apart)
    order by saved_order_id = wanted.saved_order_id desc, trail.is_apart, array_position(tickets, saved_order_id), line_no
  loop
    exit when taken >= units;
    part := least(line.quantity, units - taken);
    taken := taken + part;
    if part = line.quantity then
      delete from public.saved_order_items where id = line.id;
    else
      update public.saved_order_items
      set quantity = line.quantity - part,
        total_price = round(line.total_price * (line.quantity - part) / line.quantity, 2)
      where id = line.id;
    end if;
    perform private.recount_ticket(line.saved_order_id);
    if next_id is null then
      perform private.note_taken_off(line, part);
    else
      perform private.note_trail(line.id, next_id, is_apart or part < line.quantity);
    end if;
  end loop;
  return taken;
end
$$;

-- Lines as a register sent them, in their order.
create function private.read_lines(sent jsonb, ticket public.saved_orders) returns setof public.saved_order_items
language sql stable as $$
  select known.* from jsonb_array_elements(private.unwrap(sent)) with ordinality given (value, position),
    private.read_row(null::public.saved_order_items, value || jsonb_build_object(
      'saved_order_id', ticket.id,
      'location_id', coalesce(nullif(value ->> 'location_id', ''), ticket.location_id::text)
    )) line,
    private.read_row(line, jsonb_build_object(
      'origin_id', (select origin_id from public.saved_order_items where id = line.id)
    )) known
  order by position
$$;

-- The note of a line that was noted elsewhere since it was loaded, and is noted here too: the kitchen has to read of
-- both. What either has taken out is out.
create function private.join_notes(known text, there text, here text) returns text language sql immutable as $$
  with notes as (
    select string_to_array(known, ', ') as old, string_to_array(there, ', ') as theirs, string_to_array(here, ', ') as own
  )
  select string_agg(part, ', ' order by place)
  from (
    select part, min(position) as place
    from notes, unnest(theirs || own) with ordinality parts (part, position)
    where part <> all (old) or part = any (theirs) and part = any (own)
    group by part
  ) parts
$$;

-- Does to the lines of these open tickets what a register did to the lines that it had loaded. New ones go to the first
-- ticket. With "only_adds" the ticket is closed, and only what came on is new.
create function private.change_lines(
  tickets uuid[], target public.saved_orders, loaded jsonb, sent jsonb, only_adds boolean default false
) returns boolean language plpgsql as $$
declare
  known public.saved_order_items;
  given public.saved_order_items;
  stored public.saved_order_items;
  before jsonb;
  after jsonb;
  changed jsonb;
  more numeric;
  is_changed boolean := false;
begin
  for known in
    select line.* from private.read_lines(loaded, target) line
    where not exists (select from jsonb_array_elements(private.unwrap(sent)) one where one ->> 'id' = line.id::text)
  loop
    more := private.take_units(tickets, known, known.quantity);
    is_changed := is_changed or more > 0 and not only_adds;
  end loop;

  for given in select * from private.read_lines(sent, target) loop
    select one into after from jsonb_array_elements(private.unwrap(sent)) one where one ->> 'id' = given.id::text;
    select one into before from jsonb_array_elements(private.unwrap(loaded)) one where one ->> 'id' = given.id::text;
    if not found then
      is_changed := true;
      -- A new line that is there already came with a try whose answer was lost, or with its payment.
      if not exists (select from public.saved_order_items where id = given.id) then
        perform private.add_line(given);
      elsif not only_adds then
        update public.saved_order_items
        set quantity = given.quantity, total_price = given.total_price, price_per_unit = given.price_per_unit,
          note = given.note, modifiers = given.modifiers
        where id = given.id and saved_order_id = any (tickets);
      end if;
      continue;
    end if;
    select * into known from private.read_lines(jsonb_build_array(before), target);
    select jsonb_object_agg(key, value) into changed from jsonb_each(after)
    where value is distinct from before -> key
      and key in ('item_id', 'variation_id', 'price_per_unit', 'note', 'modifiers', 'status', 'is_new');
    more := given.quantity - known.quantity;
    continue when changed is null and more = 0 and given.total_price = known.total_price;
    is_changed := is_changed or not only_adds or more > 0;

    select * into stored from public.saved_order_items where id = given.id and saved_order_id = any (tickets);
    -- Ordered for this ticket, wherever the line is by now.
    if more > 0 and stored.saved_order_id is distinct from target.id then
      perform private.add_line(private.split_line(given, more));
      given := private.part_of(given, known.quantity);
      more := 0;
    end if;
    if stored.quantity + more > 0 then
      if changed ? 'note' and coalesce(stored.note, '') <> coalesce(known.note, '') then
        changed := changed || jsonb_build_object(
          'note', private.join_notes(coalesce(known.note, ''), coalesce(stored.note, ''), coalesce(given.note, ''))
        );
      end if;
      stored := private.read_row(stored, coalesce(changed, '{}'));
      update public.saved_order_items
      set item_id = stored.item_id, variation_id = stored.variation_id, price_per_unit = stored.price_per_unit,
        note = stored.note, modifiers = stored.modifiers, status = stored.status, is_new = stored.is_new,
        quantity = stored.quantity + more,
        total_price = greatest(0, stored.total_price + given.total_price - known.total_price), updated_at = now()
      where id = given.id;
      perform private.note_taken_off(stored, -more);
      if stored.saved_order_id <> target.id then
        perform private.recount_ticket(stored.saved_order_id);
      end if;
    elsif more < 0 then
      perform private.take_units(tickets, known, -more);
    elsif changed - 'status' - 'is_new' <> '{}' then
      -- Joined with an equal line, or in part taken off: so many as are left are of the new kind.
      given := private.split_line(given, known.quantity);
      more := private.take_units(tickets, known, known.quantity, given.id);
      if more > 0 then
        perform private.add_line(private.part_of(given, more));
      end if;
    end if;
  end loop;
  return is_changed;
end
$$;

-- Puts what was added to a ticket late on it or, when it is closed, on the one that goes on from it. Null when that is
-- nothing.
create function private.order_late(closed public.saved_orders, loaded jsonb, sent jsonb) returns uuid
language plpgsql as $$
declare
  -- Of a closed ticket found first, or made for the lines and dropped when there are none.
  next_id uuid := case when private.is_closed(closed.status) then private.continue_ticket(closed) else closed.id end;
  next_ticket public.saved_orders;
  is_changed boolean;
begin
  select * into next_ticket from public.saved_orders where id = next_id;
  is_changed := private.change_lines(private.open_family(next_id), next_ticket, loaded, sent, only_adds => true);
  if not exists (select from public.saved_order_items where saved_order_id = next_id) then
    delete from public.saved_orders where id = next_id and created_at = now();
    -- Others may know one from before.
    update public.saved_orders
    set status = 'voided', void_reason_code = 'merged', void_reason_note = 'Nothing is left on it', voided_at = now(),
      total_amount = 0, updated_at = now()
    where id = next_id;
    return null;
  end if;
  perform private.recount_ticket(next_id);
  return case when is_changed then next_id end;
end
$$;

-- Saving

-- The columns that a register may set. A device's copy of the bill prints may be behind: the larger count wins, with
-- the times that belong to it.
create function private.store_ticket(stored public.saved_orders, sent public.saved_orders) returns void
language plpgsql as $$
begin
  if sent.bill_print_count <= stored.bill_print_count then
    sent.bill_print_count := stored.bill_print_count;
    sent.first_bill_printed_at := stored.first_bill_printed_at;
    sent.last_bill_printed_at := stored.last_bill_printed_at;
    sent.last_bill_printed_by := stored.last_bill_printed_by;
  end if;
  update public.saved_orders set
    location_id = sent.location_id,
    customer_id = sent.customer_id,
    table_id = sent.table_id,
    status = case sent.status when 'void' then 'voided' else sent.status end,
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
    merged_into = sent.merged_into,
    paid_by = sent.paid_by,
    created_at = sent.created_at,
    updated_at = sent.updated_at
  where id = stored.id;
end
$$;

create function private.refuse_closed(status text, wanted text) returns void language plpgsql as $$
begin
  raise exception 'Ticket is already % and cannot be %',
    case status when 'completed' then 'completed' else 'voided' end,
    case when wanted in ('void', 'voided') then 'voided' else 'reopened' end;
end
$$;

-- Makes a ticket or changes it, and is safe to repeat. "p_ticket" has the columns that were set, "p_items" all lines as
-- they are on the register, "p_loaded" all lines as they were when it took up the ticket. A register that has not heard
-- of a discount tells a total without it, so it says which one it has taken off ("discount_in_total").
--
-- "p_change_id" names the change, "p_earlier_ids" the tries before it whose answers were lost. "p_is_late" is for a
-- change that was made without a network: when the ticket is closed by now, what was added becomes a new open one.
-- Otherwise it is refused, and whoever saves decides. "moved_to" in the answer is the ticket that has the lines
-- instead.
create function public.save_ticket_with_items(
  p_ticket jsonb,
  p_items jsonb default '[]',
  p_loaded jsonb default '[]',
  p_change_id uuid default null,
  p_earlier_ids uuid[] default '{}',
  p_is_late boolean default false
) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.lock_tickets();
  ticket_id uuid := (private.read_row(null::saved_orders, p_ticket)).id;
  is_new boolean;
  stored saved_orders;
  live saved_orders;
  sent saved_orders;
  next_id uuid;
  earlier uuid;
  is_changed boolean;
begin
  if ticket_id is null then
    raise exception 'A ticket needs an "id"' using errcode = 'invalid_parameter_value';
  end if;
  foreach earlier in array p_earlier_ids loop
    -- One that did arrive is what the register works on from. The others must not arrive any more.
    if not private.note_change(owner, earlier) then
      select coalesce(lines, p_loaded) into p_loaded from ticket_changes where user_id = owner and id = earlier;
    end if;
  end loop;
  if not private.note_change(owner, p_change_id, p_items) then
    return private.ticket_bundle(ticket_id);
  end if;

  insert into saved_orders (id, user_id) values (ticket_id, owner) on conflict do nothing;
  is_new := found;
  select * into stored from saved_orders where id = ticket_id and user_id = owner for update;
  if not found then
    raise exception 'Ticket belongs to another account' using errcode = 'insufficient_privilege';
  end if;
  live := private.find_live_ticket(ticket_id);
  if is_new then
    -- The change that made it has never arrived: its lines come with this one.
    p_loaded := '[]';
    live.location_id := (private.read_row(stored, p_ticket)).location_id;
  end if;
  if private.is_closed(live.status) then
    if not p_is_late then
      perform private.refuse_closed(live.status, p_ticket ->> 'status');
    end if;
    next_id := private.order_late(live, p_loaded, p_items);
    if next_id is null then
      return private.ticket_bundle(ticket_id);
    end if;
    return private.ticket_bundle(ticket_id) || jsonb_build_object('moved_to', private.ticket_bundle(next_id));
  end if;

  is_changed := private.change_lines(
    array[live.id] || array_remove(private.open_family(ticket_id), live.id), live, p_loaded, p_items
  );
  if live.id <> ticket_id then
    if is_changed then
      perform private.recount_ticket(live.id);
    end if;
    return private.ticket_bundle(ticket_id) || jsonb_build_object('moved_to', private.ticket_bundle(live.id));
  end if;
  sent := private.read_row(stored, p_ticket);
  if not is_new then
    sent.created_at := stored.created_at;
  end if;
  -- The register's total holds for the lines and the discount that it knows. With others it is worked out anew.
  if is_changed or p_ticket ? 'total_amount' or p_ticket ? 'discount_amount' then
    if not p_ticket ? 'total_amount' or abs(private.lines_total(ticket_id) - (
      select coalesce(sum(total_price), 0) from private.read_lines(p_items, stored)
    )) >= 0.005 or (p_ticket ->> 'discount_in_total')::numeric <> sent.discount_amount then
      sent.total_amount := greatest(0, private.lines_total(ticket_id) - sent.discount_amount);
    end if;
  end if;
  perform private.store_ticket(stored, sent);
  return private.ticket_bundle(ticket_id);
end
$$;

-- Merging and splitting

-- With "p_change_id" it was made without a network, and nobody can be asked any more: what is closed by now stays as it
-- is, and what was merged elsewhere is followed there. "p_joined" has the lines that are one with another on the
-- register.
create function public.merge_tickets(
  p_target_id uuid, p_source_id uuid, p_voided_by uuid default null, p_change_id uuid default null,
  p_joined jsonb default '[]'
) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.lock_tickets();
  target saved_orders;
  source saved_orders;
  moved saved_order_items;
  joined uuid;
begin
  if p_target_id = p_source_id then
    raise exception 'Cannot merge a ticket into itself';
  end if;
  select * into target from saved_orders where id = p_target_id and user_id = owner;
  select * into source from saved_orders where id = p_source_id and user_id = owner;
  if target.id is null or source.id is null then
    raise exception 'Ticket not found' using errcode = 'no_data_found';
  end if;
  if p_change_id is not null then
    perform private.link_tickets(target.id, source.id, owner);
    if private.note_change(owner, p_change_id) then
      target := private.find_live_ticket(target.id);
      perform private.note_trail((pair ->> 'into')::uuid, (pair ->> 'line')::uuid)
      from jsonb_array_elements(private.unwrap(p_joined)) pair;
    end if;
  end if;
  if target.status <> 'active' or source.status <> 'active' or target.id = source.id then
    if p_change_id is null then
      raise exception 'Only active tickets can be merged';
    end if;
    return jsonb_build_object(
      'target', private.ticket_bundle(p_target_id), 'source', private.ticket_bundle(p_source_id)
    );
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
      perform private.note_trail(moved.id, joined);
    else
      update saved_order_items
      set saved_order_id = target.id, line_no = default, is_new = true, status = 'pending'
      where id = moved.id;
    end if;
  end loop;

  perform private.link_tickets(target.id, source.id, owner);
  perform private.recount_ticket(target.id);
  update saved_orders
  set status = 'voided', void_reason_code = 'merged', voided_by = p_voided_by, voided_at = now(),
    void_reason_note = 'Merged into ticket ' || coalesce(nullif(target.ticket_code, ''), left(target.id::text, 8)),
    merged_into = target.id, total_amount = 0, updated_at = now()
  where id = source.id;
  return jsonb_build_object(
    'target', private.ticket_bundle(target.id), 'source', private.ticket_bundle(source.id)
  );
end
$$;

-- With "p_change_id" it was made without a network: the new ticket is made in any case, and gets what is still open.
create function public.split_ticket(
  p_ticket_id uuid,
  p_moves jsonb,
  p_new_ticket_name text default null,
  p_created_by uuid default null,
  p_new_ticket_id uuid default null,
  p_change_id uuid default null
) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.lock_tickets();
  source saved_orders;
  new_id uuid := coalesce(p_new_ticket_id, gen_random_uuid());
  is_late boolean := p_change_id is not null;
  sent jsonb;
  move saved_order_items;
  line saved_order_items;
  part saved_order_items;
  taken numeric;
begin
  -- The same split may have been tried with a network first, and its answer lost.
  if is_late and (
    not private.note_change(owner, p_change_id)
    or exists (select from ticket_links where ticket_id = p_ticket_id and linked_id = new_id)
  ) then
    return jsonb_build_object('source', private.ticket_bundle(p_ticket_id), 'new_ticket', private.ticket_bundle(new_id));
  end if;
  select * into source from saved_orders where id = p_ticket_id and user_id = owner for update;
  insert into saved_orders (
    id, user_id, location_id, customer_id, ticket_source, ticket_name, ticket_code, assigned_to, created_by
  ) values (
    new_id, owner, source.location_id, source.customer_id, coalesce(source.ticket_source, 'pos'),
    nullif(p_new_ticket_name, ''), private.ticket_code(new_id, source.location_id), source.assigned_to,
    coalesce(p_created_by, source.created_by)
  ) on conflict do nothing;
  if not found then
    raise exception 'Destination ticket already exists';
  end if;
  if source.id is null then
    raise exception 'Ticket not found' using errcode = 'no_data_found';
  end if;
  if source.status <> 'active' and not is_late then
    raise exception 'Only active tickets can be split';
  end if;
  perform private.link_tickets(source.id, new_id, owner);

  for sent in select value from jsonb_array_elements(private.unwrap(p_moves)) loop
    move := private.read_row(null::saved_order_items, sent);
    continue when coalesce(move.quantity, 0) <= 0;
    select * into line from saved_order_items
    where saved_order_id = source.id and (id = move.id or move.id is null
      and (item_id, variation_id, coalesce(note, ''))
        is not distinct from (move.item_id, move.variation_id, coalesce(move.note, '')))
    order by line_no limit 1;
    if is_late and sent ? 'line' then
      -- As the register had it, wherever its units are by now.
      line := private.read_row(move, sent -> 'line');
    end if;
    if not is_late and line.id is null then
      raise exception 'Split move references a missing ticket item';
    elsif not is_late and line.quantity < move.quantity then
      raise exception 'Cannot move more quantity than exists on the ticket';
    end if;
    continue when line.id is null;
    -- A line that moves whole keeps its id, by which other registers know it.
    part := line;
    if move.quantity < line.quantity then
      part.id := (private.read_row(part, jsonb_build_object('id', coalesce(sent ->> 'new_id', gen_random_uuid()::text)))).id;
      part.origin_id := coalesce(line.origin_id, line.id);
    end if;
    taken := private.take_units(
      case when is_late then array_remove(private.open_family(source.id), new_id) else array[source.id] end,
      line, move.quantity, part.id, is_apart => true, is_certain => not is_late
    );
    if taken < move.quantity then
      perform private.note_trail(part.id, line.id);
    end if;
    continue when taken = 0;
    part := private.part_of(part, taken);
    part.saved_order_id := new_id;
    part.is_new := false;
    perform private.add_line(part);
  end loop;

  if not is_late then
    if private.lines_total(new_id) <= 0 then
      raise exception 'At least one item quantity must be moved';
    end if;
    if not exists (select from saved_order_items where saved_order_id = source.id and quantity > 0) then
      raise exception 'Split must leave at least one item on the original ticket';
    end if;
  elsif not exists (select from saved_order_items where saved_order_id = new_id) then
    -- All of it was closed meanwhile. What is ordered on it later goes on from here.
    update saved_orders
    set status = 'voided', void_reason_code = 'merged', void_reason_note = 'Closed before it was split', voided_at = now()
    where id = new_id;
  end if;
  perform private.recount_ticket(new_id);
  return jsonb_build_object(
    'source', private.ticket_bundle(source.id), 'new_ticket', private.ticket_bundle(new_id)
  );
end
$$;

grant execute on function public.save_ticket_with_items, public.merge_tickets, public.split_ticket to authenticated;
