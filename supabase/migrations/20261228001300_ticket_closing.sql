-- Paid twice

-- The same id as the register makes of the same text: a movement is given back once, whoever does it.
create function private.uuid_of(value text) returns uuid language sql immutable as $$
  select regexp_replace(
    md5(value), '^(.{8})(.{4}).(.{3}).(.{3})(.{12})$', '\1-\2-3\3-8\4-\5'
  )::uuid
$$;

-- The goods never left, so that a count made meanwhile has found them.
create function private.return_goods(movement public.inventory_movements) returns void language sql as $$
  select public.record_inventory_movement(
    p_variation_id => movement.variation_id,
    p_movement_type => 'sale_reversal',
    p_quantity_delta => -movement.quantity_delta,
    p_client_movement_id => private.uuid_of('counter:' || movement.id),
    p_location_id => movement.location_id,
    p_reference_type => 'sale',
    p_reference_id => movement.reference_id,
    p_happened_at => movement.created_at
  )
$$;

create function private.return_goods_of(payment public.payments) returns void language plpgsql as $$
declare
  movement public.inventory_movements;
begin
  perform private.lock_sale(payment.user_id, payment.reference);
  for movement in
    select * from public.inventory_movements
    where user_id = payment.user_id and reference_type = 'sale' and reference_id = payment.reference
      and quantity_delta < 0
    order by variation_id
  loop
    perform private.return_goods(movement);
  end loop;
end
$$;

-- The goods were sold with the first payment. This one is kept, counts in no sum, and gives back stock and points.
create function private.count_as_paid_twice(owner uuid, payment_id uuid) returns void language plpgsql as $$
declare
  payment public.payments;
  earned public.loyalty_transactions;
begin
  perform private.lock_sale(owner, payment_id::text);
  update public.payments
  set payment_status = 'Paid Twice', callback_status = 'Paid Twice',
    status_reason = 'The ticket was paid already: give this money back'
  where user_id = owner and client_txn_id = payment_id and payment_status is distinct from 'Paid Twice'
  returning * into payment;
  if not found then
    return;
  end if;
  perform private.return_goods_of(payment);
  select * into earned from public.loyalty_transactions
  where user_id = owner and idempotency_key = 'pos-payment:' || payment.id;
  if found then
    update public.customer_loyalty_wallets
    set points_balance = points_balance - earned.points_amount, lifetime_earned = lifetime_earned - earned.points_amount
    where id = earned.wallet_id;
    insert into public.loyalty_transactions (
      wallet_id, customer_id, program_id, location_id, user_id, payment_id, transaction_type, points_amount,
      balance_after, reason, reference_type, reference_id, idempotency_key
    )
    select wallet.id, earned.customer_id, earned.program_id, earned.location_id, owner, payment.id, 'adjust',
      -earned.points_amount, wallet.points_balance, 'Paid twice', 'payment', payment.id, 'paid-twice:' || payment.id
    from public.customer_loyalty_wallets wallet where wallet.id = earned.wallet_id
    on conflict do nothing;
  end if;
end
$$;

-- A sale may arrive after its ticket, and again from a device that has not heard of the first payment.
create function private.keep_paid_twice() returns trigger language plpgsql as $$
begin
  if tg_op = 'UPDATE' then
    if old.payment_status = 'Paid Twice' and private.is_received(new.payment_status) then
      new.payment_status := old.payment_status;
      new.callback_status := old.callback_status;
      new.status_reason := old.status_reason;
    end if;
  elsif new.client_txn_id is not null and private.is_purchase(new.payment_status) then
    perform private.lock_sale(new.user_id, new.client_txn_id::text);
    if exists (
      select from public.saved_orders
      where paid_again_by <> '{}' and paid_again_by @> array[new.client_txn_id] and user_id = new.user_id
    ) then
      new.payment_status := 'Paid Twice';
      new.callback_status := 'Paid Twice';
      new.status_reason := 'The ticket was paid already: give this money back';
    end if;
  end if;
  return new;
end
$$;
create trigger keep_paid_twice before insert or update of payment_status on public.payments
  for each row execute function private.keep_paid_twice();

create function private.return_earlier_goods() returns trigger language plpgsql as $$
begin
  perform private.return_goods_of(new);
  return null;
end
$$;
create trigger return_earlier_goods after insert on public.payments
  for each row when (new.payment_status = 'Paid Twice')
  execute function private.return_earlier_goods();

create function private.return_late_goods() returns trigger language plpgsql as $$
begin
  perform private.lock_sale(new.user_id, new.reference_id);
  if exists (
    select from public.payments
    where user_id = new.user_id and reference = new.reference_id and payment_status = 'Paid Twice'
  ) then
    perform private.return_goods(new);
  end if;
  return null;
end
$$;
create trigger return_late_goods after insert on public.inventory_movements
  for each row when (new.reference_type = 'sale' and new.quantity_delta < 0)
  execute function private.return_late_goods();

-- Closing

-- Takes units that are paid, and open nowhere, out of what was voided or taken off. The register knew them last, so
-- what went last went from it. Answers how many there were: what was taken off counts, unless units of the same line
-- were paid on another ticket after that.
create function private.take_voided_units(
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

-- Takes what was closed off the open tickets it is on by now, and leaves the ticket with exactly that. What nobody had
-- seen at the closing goes to an open ticket. False when some of it is paid already, or, with "needs_all", is not to be
-- found: the caller then takes back what this has done.
create function private.close_lines(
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

-- Pays, voids or completes a ticket as a register knew it: "p_ticket" has the columns that this sets, "p_items" the
-- lines that were closed, "p_loaded" those that it had taken up. "p_payment_id" is the "client_txn_id" of the sale. A
-- ticket may be paid after a save whose answer was lost: what that has stored is paid too, and not a round of others.
--
-- "paid_twice" in the answer: another payment came first, and this one is to be given back. "moved_to" is the open
-- ticket with what was ordered meanwhile.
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

grant execute on function public.close_ticket to authenticated;
