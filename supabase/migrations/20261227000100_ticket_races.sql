-- Requests that arrive at the same moment, and tries whose answers were lost.
--
-- A sale, its stock and the closing of its ticket are requests of their own. Whichever comes second waits for the other,
-- and then sees what that has written. All take their locks in one order, so that no two wait for each other: the
-- tickets of the business, a sale by its "client_txn_id", its row, its customer, the sale by its reference, stock, points.
create function private.lock_sale(owner uuid, name text) returns void language sql as $$
  select pg_advisory_xact_lock(hashtextextended('sale ' || name || ' of ' || owner, 0))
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

create or replace function private.count_as_paid_twice(owner uuid, payment_id uuid) returns void language plpgsql as $$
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

create or replace function private.keep_paid_twice() returns trigger language plpgsql as $$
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

create or replace function private.return_earlier_goods() returns trigger language plpgsql as $$
begin
  perform private.return_goods_of(new);
  return null;
end
$$;

create or replace function private.return_late_goods() returns trigger language plpgsql as $$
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

create or replace function public.accrue_loyalty_points(
  p_payment_id bigint,
  p_program_id uuid,
  p_points integer,
  p_base_points numeric,
  p_bonus_points numeric
) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller();
  key text := 'pos-payment:' || p_payment_id;
  payment payments;
  wallet customer_loyalty_wallets;
  booked uuid;
  is_accrued boolean;
begin
  -- Locked, for its ticket may just be closing with another payment.
  select * into payment from payments where id = p_payment_id and user_id = owner for share;
  if payment.customer_id is null then
    raise exception 'Payment not found' using errcode = 'no_data_found';
  end if;
  if payment.payment_status = 'Paid Twice' then
    return jsonb_build_object('accrued', false, 'transaction_id', null, 'points_balance', null);
  end if;
  insert into customer_loyalty_wallets (customer_id, program_id, location_id, user_id)
  values (payment.customer_id, p_program_id, payment.location_id, owner)
  on conflict do nothing;
  select * into strict wallet from customer_loyalty_wallets
  where customer_id = payment.customer_id and user_id = owner for update;

  select id into booked from loyalty_transactions where idempotency_key = key and user_id = owner;
  is_accrued := not found;
  if is_accrued then
    update customer_loyalty_wallets
    set points_balance = points_balance + p_points, lifetime_earned = lifetime_earned + p_points,
      last_accrued_at = now()
    where id = wallet.id
    returning * into wallet;
    insert into loyalty_transactions (
      wallet_id, customer_id, program_id, location_id, user_id, payment_id, transaction_type, points_amount,
      balance_after, reason, reference_type, reference_id, idempotency_key, rule_snapshot
    ) values (
      wallet.id, payment.customer_id, p_program_id, payment.location_id, owner, payment.id, 'earn', p_points,
      wallet.points_balance, 'POS loyalty accrual', 'payment', payment.id, key,
      jsonb_build_object('basePoints', p_base_points, 'bonusPoints', p_bonus_points)
    )
    returning id into booked;
  end if;
  return jsonb_build_object(
    'accrued', is_accrued, 'transaction_id', booked, 'points_balance', wallet.points_balance
  );
end
$$;

create or replace function public.save_online_sale(p_payment jsonb, p_ticket jsonb, p_lines jsonb) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  -- At once, not when the ticket is saved: the sale's customer is locked by then.
  owner uuid := private.lock_tickets();
  order_id uuid := (p_ticket ->> 'id')::uuid;
  -- The storefront's may be the same for many orders: "CASH".
  own_reference text := 'ONL-' || upper(left(replace(order_id::text, '-', ''), 18));
  order_status text;
  payment jsonb;
  is_created boolean := false;
  ticket_id uuid;
begin
  select status into order_status from menu_order_inquiries
  where id = order_id and business_owner_id = owner for update;
  if not found then
    raise exception 'Online order not found' using errcode = 'no_data_found';
  elsif order_status = 'CANCELLED' then
    raise exception 'Online order was cancelled.';
  end if;

  -- One that has the storefront's reference is the order's only if it names the order.
  select to_jsonb(earlier) into payment from payments earlier
  where user_id = owner and (
    client_txn_id = order_id or reference = own_reference
    or (reference = trim(p_payment ->> 'provider_reference') and response_order_id = order_id::text)
  )
  order by client_txn_id is not distinct from order_id desc
  limit 1;
  if not found then
    payment := sync_offline_payment(
      p_payment || jsonb_build_object('reference', own_reference), p_lines
    ) -> 'payment';
    is_created := true;
  end if;

  ticket_id := coalesce((payment #>> '{provider_metadata,ticket_id}')::uuid, order_id);
  if private.is_taken_elsewhere(ticket_id, owner) then
    ticket_id := gen_random_uuid();
    update payments
    set provider_metadata = coalesce(provider_metadata, '{}') || jsonb_build_object('ticket_id', ticket_id)
    where id = (payment ->> 'id')::bigint;
  end if;
  if not exists (select from saved_orders where id = ticket_id and user_id = owner) then
    perform save_ticket_with_items(
      p_ticket || jsonb_build_object(
        'id', ticket_id,
        'ticket_code', 'ONL' || upper(replace(ticket_id::text, '-', '')),
        'notes', concat_ws(E'\n', p_ticket ->> 'notes', 'Completed with payment ID: ' || (payment ->> 'id'))
      ),
      p_lines
    );
  end if;

  return jsonb_build_object(
    'paymentId', payment -> 'id', 'reference', payment -> 'reference', 'created', is_created, 'ticketId', ticket_id
  );
end
$$;

-- The ticket itself first, then all between which its lines may have moved: the newest first, since that is where units
-- have gone that the ticket once had.
create or replace function private.ticket_family(ticket uuid) returns uuid[] language sql stable as $$
  with recursive family (id) as (
    values (ticket)
    union
    select case when link.ticket_id = family.id then link.linked_id else link.ticket_id end
    from family join public.ticket_links link on family.id in (link.ticket_id, link.linked_id)
  )
  select array_agg(id order by id <> ticket, created_at desc, id) from family left join public.saved_orders using (id)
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
      taken := taken + private.take_units(voided_tickets, given, known - taken);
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

create index on public.saved_orders (paid_by) where paid_by is not null;

create or replace function public.close_ticket(
  p_ticket jsonb,
  p_items jsonb default null,
  p_loaded jsonb default null,
  p_payment_id uuid default null,
  p_change_id uuid default null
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
begin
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

-- A round for a closed ticket

-- Without "takes_equal" the line has to be the same, or to come from it.
create or replace function private.take_units(
  tickets uuid[], wanted public.saved_order_items, units numeric, takes_equal boolean default true
) returns numeric language plpgsql as $$
declare
  line public.saved_order_items;
  part numeric;
  taken numeric := 0;
begin
  for line in
    select stored.* from public.saved_order_items stored
    where saved_order_id = any (tickets) and quantity > 0
      and private.kinship(stored, wanted) > case when takes_equal then 0 else 1 end
    order by private.kinship(stored, wanted) desc, array_position(tickets, saved_order_id), line_no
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
  end loop;
  return taken;
end
$$;

-- So many units as a line of their own, that is known to come from this one.
create function private.split_line(line public.saved_order_items, units numeric) returns public.saved_order_items
language plpgsql as $$
begin
  line := private.part_of(line, units);
  line.origin_id := coalesce(line.origin_id, line.id);
  line.id := gen_random_uuid();
  return line;
end
$$;

-- Does to the lines of these open tickets what a register did to the lines that it had loaded. New ones go to the first
-- ticket. With "only_adds" the ticket is closed, and with it all loaded lines that are not on these: they stay as they
-- are, and what came on is new.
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
      stored := private.read_row(stored, coalesce(changed, '{}'));
      update public.saved_order_items
      set item_id = stored.item_id, variation_id = stored.variation_id, price_per_unit = stored.price_per_unit,
        note = stored.note, modifiers = stored.modifiers, status = stored.status, is_new = stored.is_new,
        quantity = stored.quantity + more,
        total_price = greatest(0, stored.total_price + given.total_price - known.total_price), updated_at = now()
      where id = given.id;
      if stored.saved_order_id <> target.id then
        perform private.recount_ticket(stored.saved_order_id);
      end if;
    elsif more < 0 then
      perform private.take_units(tickets, known, -more, not only_adds);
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
    -- Found first, or made for the lines and dropped when there are none.
    next_id := private.continue_ticket(live);
    select * into live from saved_orders where id = next_id;
    is_changed := private.change_lines(private.open_family(next_id), live, p_loaded, p_items, only_adds => true);
    if not exists (select from saved_order_items where saved_order_id = next_id) then
      delete from saved_orders where id = next_id and created_at = now();
      -- Others may know one from before.
      update saved_orders
      set status = 'voided', void_reason_code = 'merged', void_reason_note = 'Nothing is left on it', voided_at = now(),
        total_amount = 0, updated_at = now()
      where id = next_id;
      return private.ticket_bundle(ticket_id);
    end if;
    perform private.recount_ticket(next_id);
    if not is_changed then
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
  -- The register's total holds for the lines that it knows. With others among them it is worked out anew.
  if is_changed or p_ticket ? 'total_amount' or p_ticket ? 'discount_amount' then
    if not p_ticket ? 'total_amount' or abs(private.lines_total(ticket_id) - (
      select coalesce(sum(total_price), 0) from private.read_lines(p_items, stored)
    )) >= 0.005 then
      sent.total_amount := greatest(0, private.lines_total(ticket_id) - sent.discount_amount);
    end if;
  end if;
  perform private.store_ticket(stored, sent);
  return private.ticket_bundle(ticket_id);
end
$$;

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
    if is_late then
      -- As the register had it, wherever its units are by now.
      if sent ? 'line' then
        line := private.read_row(move, sent -> 'line');
      end if;
      continue when line.id is null;
      taken := private.take_units(array_remove(private.open_family(source.id), new_id), line, move.quantity);
      continue when taken = 0;
      line := private.part_of(line, taken);
    elsif line.id is null then
      raise exception 'Split move references a missing ticket item';
    elsif line.quantity < move.quantity then
      raise exception 'Cannot move more quantity than exists on the ticket';
    else
      perform private.take_units(array[source.id], line, move.quantity, false);
      line := private.part_of(line, move.quantity);
    end if;
    -- A line that moves whole keeps its id, by which other registers know it.
    if exists (select from saved_order_items where id = line.id) then
      line.origin_id := coalesce(line.origin_id, line.id);
      line.id := coalesce((private.read_row(null::saved_order_items, jsonb_build_object('id', sent -> 'new_id'))).id,
        gen_random_uuid());
    end if;
    line.saved_order_id := new_id;
    line.is_new := false;
    perform private.add_line(line);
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
