create table public.pos_floors (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  name text not null,
  description text,
  sort_order integer not null default 0,
  is_default boolean not null default false,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_floors (user_id);
call private.open_to_owners('pos_floors');

create table public.pos_tables (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  floor_id uuid references public.pos_floors (id) on delete set null,
  name text not null,
  seats integer not null default 4,
  status text not null default 'available',
  shape text not null default 'square',
  sort_order integer not null default 0,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_tables (user_id);
call private.open_to_owners('pos_tables');

create table public.saved_orders (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  customer_id uuid references public.customers (id) on delete set null,
  table_id uuid references public.pos_tables (id) on delete set null,
  status text not null default 'active',
  ticket_name text,
  ticket_code text,
  notes text,
  ticket_source text not null default 'pos',
  total_amount numeric not null default 0,
  discount_amount numeric not null default 0,
  assigned_to uuid references public.team_members (id) on delete set null,
  created_by uuid references public.team_members (id) on delete set null,
  completed_by uuid references public.team_members (id) on delete set null,
  completed_at timestamptz,
  voided_at timestamptz,
  voided_by uuid,
  void_reason_code text,
  void_reason_note text,
  bill_print_count integer not null default 0,
  first_bill_printed_at timestamptz,
  last_bill_printed_at timestamptz,
  last_bill_printed_by uuid,
  action_authorization_id text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  -- Of a ticket that was merged away: where its lines went.
  merged_into uuid,
  -- Of a ticket for what was ordered on one that was closed meanwhile.
  continues uuid,
  -- "client_txn_id" of the payment that closed it, and of those that came too late.
  paid_by uuid,
  paid_again_by uuid[] not null default '{}',
  -- What a register has taken while a split payment is not finished: no sale exists yet, and another register would
  -- charge the whole ticket.
  part_paid numeric
) with (autovacuum_analyze_scale_factor = 0.01);
create index on public.saved_orders (user_id, location_id, status, created_at desc);
create index on public.saved_orders (customer_id);
create index on public.saved_orders (assigned_to);
create index on public.saved_orders (created_by);
create index on public.saved_orders (table_id);
create index on public.saved_orders (continues) where continues is not null;
create index on public.saved_orders using gin (paid_again_by) where paid_again_by <> '{}';
create index on public.saved_orders (completed_by);
create index on public.saved_orders (paid_by) where paid_by is not null;
create index on public.saved_orders (paid_by) where paid_by is not null;
-- Kitchens look for what was paid lately each time that a ticket changes.
create index on public.saved_orders (user_id, location_id, completed_at);
alter table public.saved_orders enable row level security;
create policy owner on public.saved_orders to authenticated using (user_id = (select auth.uid()));
grant select, insert, update, delete on public.saved_orders to authenticated;
create trigger touch_row before update on public.saved_orders
  for each row execute function private.touch_row();
create trigger drop_missing_refs before insert or update on public.saved_orders
  for each row execute function private.drop_missing_refs(
    'customer_id', 'customers', 'table_id', 'pos_tables',
    'assigned_to', 'team_members', 'created_by', 'team_members', 'completed_by', 'team_members'
  );

-- All lines of one save share their time: "line_no" keeps their order. A line is a use of its item, like a sale: the
-- register then switches the item off in place of deleting it, and the line keeps its name.
create table public.saved_order_items (
  id uuid primary key default gen_random_uuid(),
  line_no bigint not null generated always as identity,
  saved_order_id uuid not null references public.saved_orders (id) on delete cascade,
  item_id uuid references public.pos_items (id),
  variation_id uuid references public.pos_variations (id),
  quantity numeric not null default 1,
  price_per_unit numeric not null default 0,
  total_price numeric not null default 0,
  status text not null default 'pending',
  note text,
  modifiers jsonb not null default '[]',
  is_new boolean not null default false,
  location_id uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  -- Of a line that was split off another: its units are known by that one on other registers, whatever note it gets.
  origin_id uuid,
  user_id uuid not null default auth.uid()
) with (autovacuum_analyze_scale_factor = 0.01);
create index on public.saved_order_items (saved_order_id);
create index on public.saved_order_items (item_id);
create index on public.saved_order_items (variation_id);
alter table public.saved_order_items enable row level security;
create policy owner on public.saved_order_items to authenticated
  using (exists (select from public.saved_orders parent where parent.id = saved_order_id));
grant select, insert, update, delete on public.saved_order_items to authenticated;
create trigger touch_row before update on public.saved_order_items
  for each row execute function private.touch_row();
call private.fill_nulls_of('saved_order_items');
create trigger drop_missing_refs before insert or update on public.saved_order_items
  for each row execute function private.drop_missing_refs(
    'item_id', 'pos_items', 'variation_id', 'pos_variations'
  );
create trigger bring_back_item before insert on public.saved_order_items
  for each row when (new.item_id is not null) execute function private.bring_back_item();
create trigger take_owner before insert or update of user_id, saved_order_id on public.saved_order_items
  for each row execute function private.take_owner('saved_order_id', 'saved_orders');

create table public.ticket_assignments (
  id uuid primary key default gen_random_uuid(),
  ticket_id uuid not null references public.saved_orders (id) on delete cascade,
  assigned_from uuid references public.team_members (id) on delete set null,
  assigned_to uuid references public.team_members (id) on delete set null,
  assigned_by uuid references public.team_members (id) on delete set null,
  notes text,
  user_id uuid not null default auth.uid(),
  location_id uuid,
  assigned_at timestamptz not null default now()
);
create index on public.ticket_assignments (ticket_id, assigned_at desc);
call private.open_to_owners('ticket_assignments');

-- Only the registers of a location show its tickets: those of a deleted one would be on no screen, and never paid.
create function private.keep_open_tickets() returns trigger language plpgsql as $$
begin
  if exists (
    select from public.saved_orders
    where user_id = old.user_id and location_id = old.id and status in ('active', 'scheduled')
  ) then
    raise exception 'This location has open tickets. Close or move them first.';
  end if;
  return new;
end
$$;
create trigger keep_open_tickets before update of is_active on public.pos_locations
  for each row when (old.is_active and not new.is_active) execute function private.keep_open_tickets();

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

create function private.is_closed(status text) returns boolean language sql immutable as $$
  select status in ('completed', 'voided', 'void')
$$;

create function private.ticket_code(ticket uuid, location uuid) returns text language sql immutable as $$
  select upper(
    coalesce(nullif(left(regexp_replace(location::text, '[^a-zA-Z0-9]', '', 'g'), 3), ''), 'LOC')
    || replace(ticket::text, '-', '')
  )
$$;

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

-- A merge leaves the lines less the discount. Additive taxes are worked out when the ticket is charged.
create function private.recount_ticket(ticket uuid) returns void language sql as $$
  update public.saved_orders
  set total_amount = greatest(0, private.lines_total(ticket) - discount_amount), updated_at = now()
  where id = ticket
$$;

-- What needs an approval

create table public.location_ticket_action_policies (
  location_id uuid primary key references public.pos_locations (id) on delete cascade,
  version integer not null default 1,
  require_bill_reprint_override boolean not null default false,
  require_ticket_print_override boolean not null default false,
  require_add_items_override boolean not null default true,
  updated_at timestamptz not null default now()
);
call private.open_to_owners(
  'location_ticket_action_policies', 'exists (select from public.pos_locations parent where parent.id = location_id)'
);
revoke insert, update, delete on public.location_ticket_action_policies from authenticated;

-- A switch that is left out stays as it is: a register may not know yet what another one has made of it.
create function public.update_location_ticket_action_policy(
  p_location_id uuid,
  p_require_bill_reprint_override boolean default null,
  p_require_ticket_print_override boolean default null,
  p_require_add_items_override boolean default null,
  p_pin text default null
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
  insert into location_ticket_action_policies (location_id, version) values (p_location_id, 0) on conflict do nothing;
  update location_ticket_action_policies stored set
    version = stored.version + 1,
    require_bill_reprint_override = coalesce(p_require_bill_reprint_override, stored.require_bill_reprint_override),
    require_ticket_print_override = coalesce(p_require_ticket_print_override, stored.require_ticket_print_override),
    require_add_items_override = coalesce(p_require_add_items_override, stored.require_add_items_override),
    updated_at = now()
  where location_id = p_location_id
  returning * into policy;
  return policy;
end
$$;

-- No keys: an event made offline may arrive before its ticket.
create table public.ticket_action_events (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  idempotency_key text not null,
  ticket_id uuid,
  location_id uuid,
  approved_by uuid,
  action text not null,
  status text not null default 'authorized',
  policy_version integer,
  was_offline boolean not null default false,
  error_message text,
  occurred_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (user_id, idempotency_key)
);
call private.open_to_owners('ticket_action_events');
revoke insert, update, delete on public.ticket_action_events from authenticated;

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

grant execute on function
  public.update_location_ticket_action_policy, public.authorize_ticket_action, public.complete_ticket_action_event,
  public.sync_offline_ticket_action_event
to authenticated;
