-- What was taken off a ticket, so that a payment which comes late finds it here. Without this it would take the units from a
-- ticket that was voided.
create table public.taken_off_lines (
  id bigint generated always as identity primary key,
  ticket_id uuid not null references public.saved_orders (id) on delete cascade,
  user_id uuid not null default auth.uid(),
  line jsonb not null,
  created_at timestamptz not null default now()
);
create index on public.taken_off_lines (ticket_id);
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

-- Takes units that are paid, and open nowhere, out of what was voided. The register knew them last, so what went last
-- went from it: either into a void or off its ticket. Answers how many were voided.
create function private.take_voided_units(family uuid[], voided uuid[], wanted public.saved_order_items, units numeric)
returns numeric language plpgsql as $$
declare
  gone record;
  part numeric;
  taken numeric := 0;
begin
  for gone in
    select *, private.kinship(line, wanted) > 1 as is_related
    from (
      select line, null::bigint as taken_off, ticket.updated_at as gone_at
      from public.saved_order_items line join public.saved_orders ticket on ticket.id = saved_order_id
      where saved_order_id = any (voided) and quantity > 0
      union all
      select private.read_row(null::public.saved_order_items, line), id, created_at
      from public.taken_off_lines where ticket_id = any (family)
    ) lines
    where private.kinship(line, wanted) > 0
    order by is_related desc, gone_at desc, private.kinship(line, wanted) desc, taken_off desc, (line).line_no
  loop
    exit when units <= 0;
    part := least((gone.line).quantity, units);
    units := units - part;
    if gone.taken_off is null then
      taken := taken + private.take_units(array[(gone.line).saved_order_id], gone.line, part, false);
    elsif part = (gone.line).quantity then
      delete from public.taken_off_lines where id = gone.taken_off;
    else
      update public.taken_off_lines set line = to_jsonb(private.part_of(gone.line, (gone.line).quantity - part))
      where id = gone.taken_off;
    end if;
  end loop;
  return taken;
end
$$;

create or replace function private.close_lines(
  ticket public.saved_orders, loaded jsonb, closed jsonb, is_paid boolean, needs_all boolean
) returns boolean language plpgsql as $$
declare
  family uuid[] := private.ticket_family(ticket.id);
  open_tickets uuid[] := ticket.id || array_remove(private.open_family(ticket.id), ticket.id);
  voided_tickets uuid[] := array(
    select id from public.saved_orders where id = any (family) and status = 'voided' and id <> ticket.id
  );
  -- Read first: where a line was split off is known only while it is there.
  loaded_lines public.saved_order_items[] := array(select line from private.read_lines(loaded, ticket) line);
  closed_lines public.saved_order_items[] := array(select line from private.read_lines(closed, ticket) line);
  given public.saved_order_items;
  known numeric;
  taken numeric;
  kept public.saved_order_items[] := '{}';
  next_id uuid;
begin
  foreach given in array closed_lines loop
    select coalesce(sum(quantity), 0) into known from unnest(loaded_lines) where id = given.id;
    known := least(known, given.quantity);
    taken := private.take_units(open_tickets, given, known);
    if is_paid then
      -- What was voided meanwhile is sold all the same when its money is in, but an equal one that is open goes first.
      taken := taken + private.take_voided_units(family, voided_tickets, given, known - taken);
      if taken < known and needs_all or taken < known and exists (
        select from public.saved_order_items line
        join public.saved_orders other on other.id = saved_order_id
        where saved_order_id = any (family) and other.id <> ticket.id and other.status = 'completed'
          and private.kinship(line, given) > 0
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
      perform private.note_taken_off(given, private.take_units(open_tickets, given, given.quantity - known));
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

-- The note of a line that was noted elsewhere since it was loaded, and is noted here too: the kitchen has to read of both.
-- What either has taken out is out.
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
    more := private.take_units(tickets, known, known.quantity, not only_adds);
    perform private.note_taken_off(known, more);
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
    if only_adds and more > 0 and stored.saved_order_id is distinct from target.id then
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
      perform private.note_taken_off(known, -more);
      if stored.saved_order_id <> target.id then
        perform private.recount_ticket(stored.saved_order_id);
      end if;
    elsif more < 0 then
      perform private.note_taken_off(known, private.take_units(tickets, known, -more, not only_adds));
    elsif changed - 'status' - 'is_new' <> '{}' then
      -- Joined with an equal line, or in part taken off: so many as are left are of the new kind.
      more := more + private.take_units(tickets, known, known.quantity, not only_adds);
      if more > 0 then
        perform private.add_line(private.split_line(given, more));
      end if;
    elsif more > 0 then
      perform private.add_line(private.split_line(given, more));
    end if;
  end loop;
  return is_changed;
end
$$;
