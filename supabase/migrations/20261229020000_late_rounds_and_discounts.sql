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

-- A part of a ticket may be paid elsewhere while the rest is open. A payment for all of it is given back then, and what only
-- that was for has yet to be paid with the rest.

-- A register that has not heard of a discount tells a total without it. So it says which discount it has taken off.
create or replace function public.save_ticket_with_items(
  p_ticket jsonb,
  p_items jsonb default '[]',
  p_loaded jsonb default null,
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
  if p_loaded is null then
    perform private.replace_ticket(owner, stored, is_new, p_ticket, p_items);
    return private.ticket_bundle(ticket_id);
  end if;
  if is_new then
    -- The change that made it has never arrived: its lines come with this one.
    p_loaded := '[]';
  end if;

  live := private.find_live_ticket(ticket_id);
  if private.is_closed(live.status) then
    if not p_is_late then
      perform private.refuse_closed(live.status, 'active');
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

-- A ticket may be paid after a save whose answer was lost. What that has stored is paid too, and not a round of others.
drop function public.close_ticket(jsonb, jsonb, jsonb, uuid, uuid);
create function public.close_ticket(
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
  elsif not is_paid and private.is_closed(stored.status) and stored.merged_into is null then
    if stored.status = 'completed' and sent.status <> 'completed' then
      perform private.refuse_closed(stored.status, sent.status);
    end if;
  else
    -- Without "paid_by" it was completed without a payment, or by a register that does not tell which.
    is_second := is_paid and stored.status = 'completed'
      and (stored.paid_by is not null or coalesce(stored.notes, '') ~ 'Completed with payment ID');
    if is_second then
      -- It may be for what was ordered after the first one, which is on a ticket of its own by now.
      select ticket.* into closed from unnest(private.open_family(stored.id)) with ordinality family (id, position)
      join saved_orders ticket using (id)
      where exists (
        select from saved_order_items line, private.read_lines(p_items, stored) paid
        where line.saved_order_id = ticket.id
          and private.kinship(line, paid) > 0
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

grant execute on function public.close_ticket to authenticated;
