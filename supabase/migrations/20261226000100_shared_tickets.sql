-- Several registers work on one ticket, and each changes only what it knows. A change says what was loaded and what has
-- become of it; what is there now decides the rest. Whatever a register has never seen stays.

alter table public.saved_orders
  -- Of a ticket that was merged away: where its lines went.
  add column merged_into uuid,
  -- Of a ticket for what was ordered on one that was closed meanwhile.
  add column continues uuid,
  -- "client_txn_id" of the payment that closed it, and of those that came too late.
  add column paid_by uuid,
  add column paid_again_by uuid[] not null default '{}';
create index on public.saved_orders (continues) where continues is not null;
create index on public.saved_orders using gin (paid_again_by) where paid_again_by <> '{}';

-- Of a line that was split off another: its units are known by that one on other registers, whatever note it gets.
alter table public.saved_order_items add column origin_id uuid;

-- With the new columns.
drop view public.tickets_with_team_info;
create view public.tickets_with_team_info with (security_invoker = true) as
select
  ticket.*,
  nullif(trim(concat_ws(' ', customer.first_name, customer.last_name)), '') as customer_name,
  customer.phone_number as customer_phone,
  customer.email as customer_email,
  nullif(trim(concat_ws(' ', creator.preferred_name, creator.last_name)), '') as created_by_name,
  nullif(trim(concat_ws(' ', assignee.preferred_name, assignee.last_name)), '') as assigned_to_name,
  nullif(trim(concat_ws(' ', completer.preferred_name, completer.last_name)), '') as completed_by_name,
  nullif(trim(concat_ws(' ', voider.preferred_name, voider.last_name)), '') as voided_by_name
from public.saved_orders ticket
left join public.customers customer on customer.id = ticket.customer_id
left join public.team_members creator on creator.id = ticket.created_by
left join public.team_members assignee on assignee.id = ticket.assigned_to
left join public.team_members completer on completer.id = ticket.completed_by
left join public.team_members voider on voider.id = ticket.voided_by;
grant select on public.tickets_with_team_info to authenticated;

-- Tickets between which lines have moved, or were meant to.
create table public.ticket_links (
  ticket_id uuid not null references public.saved_orders (id) on delete cascade,
  linked_id uuid not null references public.saved_orders (id) on delete cascade,
  user_id uuid not null default auth.uid(),
  primary key (ticket_id, linked_id)
);
create index on public.ticket_links (linked_id);
call private.open_to_owners('ticket_links');

-- The changes that were made, so that none is made twice. "lines" is what a register had on its screen: it works on from
-- there when the answer was lost.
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

create function private.is_closed(status text) returns boolean language sql immutable as $$
  select status in ('completed', 'voided', 'void')
$$;

-- Lines of the same thing, ordered in the same way, become one.
create or replace function private.merge_key(line public.saved_order_items) returns text[] language sql stable as $$
  select array[line.item_id::text, line.variation_id::text, coalesce(line.note, '')] || array(
    select coalesce(modifier ->> 'option_id', '') || '*' || coalesce(modifier ->> 'quantity', '1')
    from jsonb_path_query(private.unwrap(line.modifiers), '$[*]') modifier order by 1
  )
$$;

-- A merge leaves the lines less the discount. Additive taxes are worked out when the ticket is charged.
create function private.recount_ticket(ticket uuid) returns void language sql as $$
  update public.saved_orders
  set total_amount = greatest(0, private.lines_total(ticket) - discount_amount), updated_at = now()
  where id = ticket
$$;

create function private.link_tickets(one uuid, other uuid, owner uuid) returns void language sql as $$
  insert into public.ticket_links (ticket_id, linked_id, user_id) values (one, other, owner) on conflict do nothing
$$;

-- The ticket itself first, then all between which its lines may have moved.
create function private.ticket_family(ticket uuid) returns uuid[] language sql stable as $$
  with recursive family (id) as (
    values (ticket)
    union
    select case when link.ticket_id = family.id then link.linked_id else link.ticket_id end
    from family join public.ticket_links link on family.id in (link.ticket_id, link.linked_id)
  )
  select array_agg(id order by id <> ticket, id) from family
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

create function private.ticket_code(ticket uuid, location uuid) returns text language sql immutable as $$
  select upper(
    coalesce(nullif(left(regexp_replace(location::text, '[^a-zA-Z0-9]', '', 'g'), 3), ''), 'LOC')
    || replace(ticket::text, '-', '')
  )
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

-- Another account may have taken the id. Refused, the ticket could never be saved again.
create function private.add_line(line public.saved_order_items) returns void language plpgsql as $$
begin
  insert into public.saved_order_items overriding user value select line.* on conflict do nothing;
  if not found then
    line.id := gen_random_uuid();
    insert into public.saved_order_items overriding user value select line.*;
  end if;
end
$$;

-- Whether the units of one line may be those of the other: 3 it is the same line, 2 one was split off the other, 1 they
-- are equal, 0 neither.
create function private.kinship(one public.saved_order_items, other public.saved_order_items) returns integer
language sql stable as $$
  select case
    when one.id = other.id then 3
    when one.origin_id = other.id or other.origin_id = one.id or one.origin_id = other.origin_id then 2
    when private.merge_key(one) = private.merge_key(other) then 1
    else 0
  end
$$;

-- Takes so many units of the line off these tickets, from the line itself first, then from what was split off it, then
-- from equal ones. Answers how many there were.
create function private.take_units(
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
      and (id = wanted.id or (takes_equal and private.kinship(stored, wanted) > 0))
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

create function private.part_of(line public.saved_order_items, units numeric) returns public.saved_order_items
language plpgsql immutable as $$
begin
  line.total_price := round(line.total_price * units / nullif(line.quantity, 0), 2);
  line.quantity := units;
  return line;
end
$$;

-- Does to the lines of these open tickets what a register did to the lines that it had loaded. New ones go to the first
-- ticket. With "only_adds" the loaded lines are closed: what was taken off them is paid, and only what came on is new.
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
    is_changed := private.take_units(tickets, known, known.quantity, not only_adds) > 0 or is_changed;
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

    if only_adds then
      if more > 0 then
        known := private.part_of(given, more);
        known.id := gen_random_uuid();
        perform private.add_line(known);
      end if;
      continue;
    end if;
    select * into stored from public.saved_order_items where id = given.id and saved_order_id = any (tickets);
    if found and stored.quantity + more > 0 then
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
      perform private.take_units(tickets, known, -more);
    elsif changed - 'status' - 'is_new' <> '{}' then
      -- Joined with an equal line, or in part taken off: so many as are left are of the new kind.
      more := more + private.take_units(tickets, known, known.quantity);
      if more > 0 then
        given := private.part_of(given, more);
        given.id := gen_random_uuid();
        perform private.add_line(given);
      end if;
    elsif more > 0 then
      known := private.part_of(given, more);
      known.id := gen_random_uuid();
      perform private.add_line(known);
    end if;
  end loop;
  return is_changed;
end
$$;

create function private.open_family(ticket uuid) returns uuid[] language sql stable as $$
  select coalesce(array_agg(member order by position), '{}')
  from unnest(private.ticket_family(ticket)) with ordinality family (member, position)
  join public.saved_orders on id = member
  where not private.is_closed(status)
$$;

-- Saving

-- The columns that a register may set. A device's copy of the bill prints may be behind: the larger count wins, with the
-- times that belong to it.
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

-- The whole ticket with exactly these lines: for a caller that does not say what it had loaded.
create function private.replace_ticket(owner uuid, stored public.saved_orders, is_new boolean, p_ticket jsonb, p_items jsonb)
returns void language plpgsql as $$
declare
  sent public.saved_orders := private.read_row(stored, p_ticket);
  lines public.saved_order_items[];
  given public.saved_order_items;
begin
  -- Its money is in, or its guests have gone.
  if private.is_closed(stored.status) and sent.status in ('active', 'scheduled')
    or stored.status = 'completed' and sent.status in ('void', 'voided')
  then
    perform private.refuse_closed(stored.status, sent.status);
  end if;
  if not is_new then
    sent.created_at := stored.created_at;
  end if;
  perform private.store_ticket(stored, sent);
  select coalesce(array_agg(line), '{}') into lines from private.read_lines(p_items, sent) line;
  -- A merge carries lines over from another ticket under their ids. As an array, they are found by the index; with
  -- "in (select ...)" the lines of every shop are read.
  delete from public.saved_order_items
  where saved_order_id = stored.id or id = any (array(select id from unnest(lines)));
  foreach given in array lines loop
    perform private.add_line(given);
  end loop;
end
$$;

drop function public.save_ticket_with_items(jsonb, jsonb);

-- Makes a ticket or changes it, and is safe to repeat. "p_ticket" has the columns that were set, "p_items" all lines as
-- they are on the register, "p_loaded" all lines as they were when it took up the ticket. Without "p_loaded" the ticket
-- is left with exactly these lines.
--
-- "p_change_id" names the change, "p_earlier_ids" the tries before it whose answers were lost. "p_is_late" is for a change
-- that was made without a network: when the ticket is closed by now, what was added becomes a new open one. Otherwise it
-- is refused, and whoever saves decides. "moved_to" in the answer is the ticket that has the lines instead.
create function public.save_ticket_with_items(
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
      delete from saved_orders where id = next_id;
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

-- Closing

-- The same id as the register makes of the same text: a movement is given back once, whoever does it.
create function private.uuid_of(value text) returns uuid language sql immutable as $$
  select regexp_replace(
    md5(value), '^(.{8})(.{4}).(.{3}).(.{3})(.{12})$', '\1-\2-3\3-8\4-\5'
  )::uuid
$$;

create function private.return_goods(movement public.inventory_movements) returns void language sql as $$
  select public.record_inventory_movement(
    p_variation_id => movement.variation_id,
    p_movement_type => 'sale_reversal',
    p_quantity_delta => -movement.quantity_delta,
    p_client_movement_id => private.uuid_of('counter:' || movement.id),
    p_location_id => movement.location_id,
    p_reference_type => 'sale',
    p_reference_id => movement.reference_id
  )
$$;

-- The goods were sold with the first payment. This one is kept, counts in no sum, and gives back stock and points.
create function private.count_as_paid_twice(owner uuid, payment_id uuid) returns void language plpgsql as $$
declare
  payment public.payments;
  earned public.loyalty_transactions;
begin
  update public.payments
  set payment_status = 'Paid Twice', callback_status = 'Paid Twice',
    status_reason = 'The ticket was paid already: give this money back'
  where user_id = owner and client_txn_id = payment_id and payment_status is distinct from 'Paid Twice'
  returning * into payment;
  if not found then
    return;
  end if;
  perform private.return_goods(movement) from public.inventory_movements movement
  where user_id = owner and reference_type = 'sale' and reference_id = payment.reference and quantity_delta < 0;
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
  elsif new.client_txn_id is not null and private.is_purchase(new.payment_status) and exists (
    select from public.saved_orders
    where paid_again_by <> '{}' and paid_again_by @> array[new.client_txn_id] and user_id = new.user_id
  ) then
    new.payment_status := 'Paid Twice';
    new.callback_status := 'Paid Twice';
    new.status_reason := 'The ticket was paid already: give this money back';
  end if;
  return new;
end
$$;
create trigger keep_paid_twice before insert or update of payment_status on public.payments
  for each row execute function private.keep_paid_twice();

create function private.return_earlier_goods() returns trigger language plpgsql as $$
begin
  perform private.return_goods(movement) from public.inventory_movements movement
  where user_id = new.user_id and reference_type = 'sale' and reference_id = new.reference and quantity_delta < 0;
  return null;
end
$$;
create trigger return_earlier_goods after insert on public.payments
  for each row when (new.payment_status = 'Paid Twice')
  execute function private.return_earlier_goods();

create function private.return_late_goods() returns trigger language plpgsql as $$
begin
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

-- Takes what was closed off the open tickets it is on by now, and leaves the ticket with exactly that. What nobody had
-- seen at the closing goes to an open ticket. False when some of it is paid already, or, with "needs_all", is not to be
-- found: the caller then takes back what this has done.
create function private.close_lines(
  ticket public.saved_orders, loaded jsonb, closed jsonb, is_paid boolean, needs_all boolean
) returns boolean language plpgsql as $$
declare
  family uuid[] := private.ticket_family(ticket.id);
  open_tickets uuid[] := ticket.id || array_remove(private.open_family(ticket.id), ticket.id);
  -- What was voided meanwhile is sold all the same when its money is in.
  takes_from uuid[] := open_tickets || array(
    select id from public.saved_orders where is_paid and id = any (family) and status = 'voided' and id <> ticket.id
  );
  given public.saved_order_items;
  known numeric;
  taken numeric;
  kept public.saved_order_items[] := '{}';
  next_id uuid;
begin
  for given in select * from private.read_lines(closed, ticket) loop
    select coalesce(sum(quantity), 0) into known from private.read_lines(loaded, ticket) where id = given.id;
    known := least(known, given.quantity);
    taken := private.take_units(takes_from, given, known);
    if is_paid then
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
  for given in select * from private.read_lines(loaded, ticket) loop
    select coalesce(sum(quantity), 0) into known from private.read_lines(closed, ticket) where id = given.id;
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
create function public.close_ticket(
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
  if not private.note_change(owner, p_change_id) or stored.paid_by = p_payment_id
    or p_payment_id = any (stored.paid_again_by)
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

-- Merging and splitting

drop function public.merge_tickets(uuid, uuid, uuid);

-- With "p_change_id" it was made without a network, and nobody can be asked any more: what is closed by now stays as it
-- is, and what was merged elsewhere is followed there.
create function public.merge_tickets(
  p_target_id uuid, p_source_id uuid, p_voided_by uuid default null, p_change_id uuid default null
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

drop function public.split_ticket(uuid, jsonb, text, uuid, uuid);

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
  taken numeric;
begin
  if is_late and not private.note_change(owner, p_change_id) then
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

grant execute on function
  public.save_ticket_with_items, public.close_ticket, public.merge_tickets, public.split_ticket
to authenticated;
