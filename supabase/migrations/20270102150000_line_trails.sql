-- A register knows a line by its id, and may tell late what it did to it. Where the line's units got another id, its trail
-- says which: nobody guesses by equal dishes or notes, which may be another guest's.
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

-- Registers know the line by this id. What is left under it elsewhere goes on under another.
create or replace function private.add_line(line public.saved_order_items) returns void language plpgsql as $$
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

create or replace function private.split_line(line public.saved_order_items, units numeric) returns public.saved_order_items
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

drop function private.take_units(uuid[], public.saved_order_items, numeric, boolean);
drop function private.note_taken_off(public.saved_order_items, numeric);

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

-- For a payment that comes late. As long as changes are remembered.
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

-- Takes units that are paid, and open nowhere, out of what was voided or taken off. The register knew them last, so what
-- went last went from it. Answers how many there were.
create or replace function private.take_voided_units(
  family uuid[], voided uuid[], wanted public.saved_order_items, units numeric
) returns numeric language plpgsql as $$
declare
  last_paid timestamptz := (
    select max(ticket.updated_at)
    from private.trail_of(wanted.id)
    join public.saved_order_items line using (id)
    join public.saved_orders ticket on ticket.id = saved_order_id
    where ticket.status = 'completed'
  );
  gone record;
  part numeric;
  taken numeric := 0;
begin
  for gone in
    select *
    from (
      select line, null::bigint as taken_off, ticket.updated_at as gone_at
      from public.saved_order_items line join public.saved_orders ticket on ticket.id = saved_order_id
      where saved_order_id = any (voided) and quantity > 0
      union all
      select private.read_row(null::public.saved_order_items, line), id, created_at
      from public.taken_off_lines where ticket_id = any (family)
    ) lines
    where (line).id in (select id from private.trail_of(wanted.id))
    order by gone_at desc, taken_off desc, (line).line_no
  loop
    exit when units <= 0;
    part := least((gone.line).quantity, units);
    units := units - part;
    if gone.taken_off is null then
      taken := taken + private.take_units(array[(gone.line).saved_order_id], gone.line, part, wanted.id, is_certain => true);
      continue;
    end if;
    if part = (gone.line).quantity then
      delete from public.taken_off_lines where id = gone.taken_off;
    else
      update public.taken_off_lines set line = to_jsonb(private.part_of(gone.line, (gone.line).quantity - part))
      where id = gone.taken_off;
    end if;
    if last_paid is null or gone.gone_at > last_paid then
      taken := taken + part;
    end if;
  end loop;
  return taken;
end
$$;

-- Does to the lines of these open tickets what a register did to the lines that it had loaded. New ones go to the first
-- ticket. With "only_adds" the ticket is closed, and only what came on is new.
create or replace function private.change_lines(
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

-- Takes what was closed off the open tickets it is on by now, and leaves the ticket with exactly that. What nobody had
-- seen at the closing goes to an open ticket. False when some of it is paid already, or, with "needs_all", is not to be
-- found: the caller then takes back what this has done.
create or replace function private.close_lines(
  ticket public.saved_orders, loaded jsonb, closed jsonb, is_paid boolean, needs_all boolean
) returns boolean language plpgsql as $$
declare
  family uuid[] := private.ticket_family(ticket.id);
  open_tickets uuid[] := ticket.id || array_remove(private.open_family(ticket.id), ticket.id);
  voided_tickets uuid[] := array(
    select id from public.saved_orders where id = any (family) and status = 'voided' and id <> ticket.id
  );
  loaded_lines public.saved_order_items[] := array(select line from private.read_lines(loaded, ticket) line);
  closed_lines public.saved_order_items[] := array(select line from private.read_lines(closed, ticket) line);
  given public.saved_order_items;
  wanted public.saved_order_items;
  known numeric;
  taken numeric;
  kept public.saved_order_items[] := '{}';
  next_id uuid;
begin
  foreach given in array closed_lines loop
    select coalesce(sum(quantity), 0) into known from unnest(loaded_lines) where id = given.id;
    known := least(known, given.quantity);
    -- As it was loaded: a note that was changed since is found nowhere else.
    select * into wanted from unnest(loaded_lines) where id = given.id limit 1;
    taken := private.take_units(open_tickets, wanted, known, given.id, is_certain => is_paid);
    if is_paid then
      -- What was voided meanwhile is sold all the same when its money is in.
      taken := taken + private.take_voided_units(family, voided_tickets, wanted, known - taken);
      if taken < known and needs_all or taken < known and exists (
        select from private.trail_of(wanted.id)
        join public.saved_order_items line using (id)
        join public.saved_orders other on other.id = saved_order_id
        where other.id <> ticket.id and other.status = 'completed'
      ) then
        return false;
      end if;
      kept := kept || given;
    elsif taken > 0 then
      kept := kept || private.part_of(given, taken);
    end if;
  end loop;
  -- Taken off on the register, and never saved.
  foreach given in array loaded_lines loop
    select coalesce(sum(quantity), 0) into known from unnest(closed_lines) where id = given.id;
    if known < given.quantity then
      perform private.take_units(open_tickets, given, given.quantity - known);
    end if;
  end loop;

  if exists (select from public.saved_order_items where saved_order_id = ticket.id) then
    next_id := private.continue_ticket(ticket, reuses => not private.is_closed(ticket.status));
    update public.saved_order_items set saved_order_id = next_id where saved_order_id = ticket.id;
    perform private.recount_ticket(next_id);
    -- The rest of a ticket that was voided stays voided.
    update public.saved_orders
    set status = ticket.status, voided_at = ticket.voided_at, voided_by = ticket.voided_by,
      void_reason_code = ticket.void_reason_code, void_reason_note = ticket.void_reason_note
    where id = next_id and private.is_closed(ticket.status);
  end if;
  foreach given in array kept loop
    perform private.add_line(given);
  end loop;
  -- Another ticket that had nothing but these.
  update public.saved_orders other
  set status = 'voided', void_reason_code = 'merged', voided_at = now(), total_amount = 0, merged_into = ticket.id,
    void_reason_note = 'Merged into ticket ' || coalesce(nullif(ticket.ticket_code, ''), left(ticket.id::text, 8)),
    updated_at = now()
  where id = any (array_remove(open_tickets, ticket.id)) and not private.is_closed(status)
    and not exists (select from public.saved_order_items where saved_order_id = other.id);
  return true;
end
$$;

-- Pays, voids or completes a ticket as a register knew it: "p_ticket" has the columns that this sets, "p_items" the lines
-- that were closed, "p_loaded" those that it had taken up. "p_payment_id" is the "client_txn_id" of the sale.
--
-- "paid_twice" in the answer: another payment came first, and this one is to be given back. "moved_to" is the open ticket
-- with what was ordered meanwhile.
create or replace function public.close_ticket(
  p_ticket jsonb,
  p_items jsonb default null,
  p_loaded jsonb default null,
  p_payment_id uuid default null,
  p_change_id uuid default null,
  p_earlier_ids uuid[] default '{}'
) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.lock_tickets();
  stored saved_orders;
  closed saved_orders;
  sent saved_orders;
  is_paid boolean := p_payment_id is not null;
  is_second boolean := false;
  is_surplus boolean := false;
  answer jsonb;
  earlier uuid;
begin
  -- As in "save_ticket_with_items".
  foreach earlier in array p_earlier_ids loop
    if not private.note_change(owner, earlier) then
      select coalesce(lines, p_loaded) into p_loaded from ticket_changes where user_id = owner and id = earlier;
    end if;
  end loop;
  select * into stored from saved_orders
  where id = (private.read_row(null::saved_orders, p_ticket)).id and user_id = owner for update;
  if not found then
    raise exception 'Ticket not found' using errcode = 'no_data_found';
  end if;
  closed := stored;
  sent := private.read_row(stored, p_ticket);
  -- It may have closed the ticket that goes on from this one.
  if not private.note_change(owner, p_change_id) or p_payment_id = any (stored.paid_again_by)
    or exists (select from saved_orders where paid_by = p_payment_id and user_id = owner)
  then
    is_surplus := p_payment_id = any (stored.paid_again_by);
  elsif not is_paid and private.is_closed(stored.status) and stored.merged_into is null
    -- Where a late split found nothing left, nobody has voided what came on the ticket after it.
    and stored.void_reason_code is distinct from 'merged'
  then
    if stored.status = 'completed' and sent.status <> 'completed' then
      perform private.refuse_closed(stored.status, sent.status);
    end if;
  else
    -- Without "paid_by" it was completed without a payment, or by a register that does not tell which.
    is_second := is_paid and stored.status = 'completed'
      and (stored.paid_by is not null or coalesce(stored.notes, '') ~ 'Completed with payment ID');
    is_surplus := is_second and exists (
      select from private.read_lines(p_items, stored) paid, private.trail_of(paid.id)
      join saved_order_items line using (id)
      where line.saved_order_id = stored.id
    );
    if is_second and not is_surplus then
      -- It may be for what was ordered after the first one, which is on a ticket of its own by now.
      select ticket.* into closed from unnest(private.open_family(stored.id)) with ordinality family (id, position)
      join saved_orders ticket using (id)
      where exists (
        select from private.read_lines(p_items, stored) paid, private.trail_of(paid.id)
        join saved_order_items line using (id)
        where line.saved_order_id = ticket.id
      )
      order by continues = stored.id desc nulls last, position limit 1;
      is_surplus := not found;
    end if;
    if not is_surplus and closed.status <> 'completed' and p_items is not null then
      begin
        if not private.close_lines(closed, coalesce(p_loaded, p_items), p_items, is_paid, needs_all => is_second) then
          raise exception 'Paid already' using errcode = 'PT409';
        end if;
      exception when sqlstate 'PT409' then
        is_surplus := true;
      end;
    end if;
    if is_surplus then
      update saved_orders set paid_again_by = paid_again_by || p_payment_id, updated_at = now() where id = stored.id;
      perform private.count_as_paid_twice(owner, p_payment_id);
      -- What only this payment was for is given back too, and has yet to be paid.
      if p_loaded is not null then
        perform private.order_late(private.find_live_ticket(stored.id), p_loaded, p_items);
      end if;
    else
      if is_second then
        sent := private.read_row(closed, p_ticket - 'id' - 'notes');
      end if;
      if not p_ticket ? 'total_amount' then
        sent.total_amount := greatest(0, private.lines_total(closed.id) - sent.discount_amount);
      end if;
      if sent.status = 'completed' then
        sent.voided_at := null;
        sent.voided_by := null;
        sent.void_reason_code := null;
        sent.void_reason_note := null;
      end if;
      sent.merged_into := null;
      sent.paid_by := p_payment_id;
      sent.created_at := closed.created_at;
      sent.updated_at := now();
      perform private.store_ticket(closed, sent);
    end if;
  end if;

  answer := private.ticket_bundle(stored.id) || jsonb_build_object('paid_twice', is_surplus);
  select answer || jsonb_build_object('moved_to', private.ticket_bundle(id)) into answer from saved_orders
  where continues = stored.id and not private.is_closed(status) order by created_at limit 1;
  return coalesce(answer, private.ticket_bundle(stored.id) || jsonb_build_object('paid_twice', is_surplus));
end
$$;

drop function public.merge_tickets(uuid, uuid, uuid, uuid);

-- With "p_change_id" it was made without a network, and nobody can be asked any more: what is closed by now stays as it
-- is, and what was merged elsewhere is followed there. "p_joined" has the lines that are one with another on the register.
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
create or replace function public.split_ticket(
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

-- Makes a ticket or changes it, and is safe to repeat. "p_ticket" has the columns that were set, "p_items" all lines as
-- they are on the register, "p_loaded" all lines as they were when it took up the ticket.
--
-- "p_change_id" names the change, "p_earlier_ids" the tries before it whose answers were lost. "p_is_late" is for a change
-- that was made without a network: when the ticket is closed by now, what was added becomes a new open one. Otherwise it
-- is refused, and whoever saves decides. "moved_to" in the answer is the ticket that has the lines instead.
create or replace function public.save_ticket_with_items(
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

drop function private.kinship(public.saved_order_items, public.saved_order_items);
drop function private.replace_ticket(uuid, public.saved_orders, boolean, jsonb, jsonb);
grant execute on function public.merge_tickets to authenticated;
