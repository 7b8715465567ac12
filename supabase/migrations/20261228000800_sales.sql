-- Whether the money of a payment is in. Older rows have no status.
create function private.is_received(payment_status text) returns boolean language sql immutable as $$
  select coalesce(lower(payment_status), '') in ('', 'paid', 'success', 'completed')
$$;

-- Paid, or bought on credit.
create function private.is_purchase(payment_status text) returns boolean language sql immutable as $$
  select private.is_received(payment_status) or lower(payment_status) in ('unpaid', 'partial')
$$;

-- Ids start high, so that none ever equals a sale that a device numbered 1, 2, 3, ...
create table public.payments (
  id bigint primary key generated always as identity (start with 10000000000),
  reference text not null,
  client_txn_id uuid,
  user_id uuid not null default auth.uid(),
  api_source text not null,
  payment_method text,
  provider_id integer,
  amount numeric not null,
  discount_amount numeric not null default 0,
  discount_id uuid,
  product text,
  callback text,
  hash text,
  client_username text,
  mobile_no text,
  callback_status text,
  payment_status text,
  response_order_id text,
  response_desc text,
  response_source text,
  provider_reference text,
  status_reason text,
  response_code integer,
  provider_metadata jsonb,
  customer_id uuid references public.customers (id) on delete set null,
  location_id uuid,
  team_member_id uuid,
  shift_log_id uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (user_id, client_txn_id),
  unique (user_id, reference)
) with (
  -- By default a table is analyzed again once a tenth of it has changed: in that time a new shop sells for weeks.
  autovacuum_analyze_scale_factor = 0.01
);
create index on public.payments (user_id, created_at desc);
create index on public.payments (user_id, location_id, created_at desc);
create index on public.payments (user_id, team_member_id, created_at desc);
-- The last sale of a customer is found without reading the others.
create index on public.payments (customer_id, created_at);
alter table public.payments enable row level security;
create policy owner on public.payments to authenticated using (user_id = (select auth.uid()));
grant select, insert, update, delete on public.payments to authenticated;
create trigger touch_row before update on public.payments
  for each row execute function private.touch_row();
-- A deleted customer is taken off all their sales: there is nothing to look up then.
create trigger drop_missing_refs before insert or update on public.payments
  for each row when (new.customer_id is not null)
  execute function private.drop_missing_refs('customer_id', 'customers');

create table public.payment_items (
  id uuid primary key default gen_random_uuid(),
  payment_id bigint not null references public.payments (id) on delete cascade,
  variation_id uuid references public.pos_variations (id),
  item_id uuid references public.pos_items (id),
  quantity numeric not null default 1,
  price_per_unit numeric not null default 0,
  total_price numeric not null default 0,
  discount_amount numeric not null default 0,
  tax_amount numeric not null default 0,
  tax_details text,
  modifiers jsonb not null default '[]',
  user_id uuid not null default auth.uid(),
  location_id uuid,
  created_at timestamptz not null default now(),
  -- What a receipt says of the line besides its prices: a reprint says it too.
  notes text,
  discount_id uuid
) with (autovacuum_analyze_scale_factor = 0.01);
create index on public.payment_items (payment_id);
create index on public.payment_items (item_id);
create index on public.payment_items (variation_id);
create index on public.payment_items (user_id);
alter table public.payment_items enable row level security;
create policy owner on public.payment_items to authenticated using (user_id = (select auth.uid()));
grant select, insert, update, delete on public.payment_items to authenticated;
call private.fill_nulls_of('payment_items');
create trigger drop_missing_refs before insert or update on public.payment_items
  for each row execute function private.drop_missing_refs(
    'item_id', 'pos_items', 'variation_id', 'pos_variations'
  );
create trigger bring_back_item before insert on public.payment_items
  for each row when (new.item_id is not null) execute function private.bring_back_item();

create table public.payment_parts (
  id uuid primary key default gen_random_uuid(),
  payment_id bigint not null references public.payments (id) on delete cascade,
  part_index integer not null,
  payment_method text,
  network_name text,
  provider_id integer,
  amount numeric not null,
  reference text,
  user_id uuid not null default auth.uid(),
  location_id uuid,
  created_at timestamptz not null default now(),
  unique (payment_id, part_index)
);
call private.open_to_owners('payment_parts');

create table public.receipts (
  id uuid primary key default gen_random_uuid(),
  payment_id bigint not null references public.payments (id) on delete cascade,
  receipt_type text not null default 'thermal',
  receipt_format text not null default 'thermal',
  receipt_data jsonb,
  print_status text not null default 'success',
  error_message text,
  printed_by uuid,
  user_id uuid not null default auth.uid(),
  printed_at timestamptz not null default now(),
  created_at timestamptz not null default now()
);
create unique index receipts_standard_key on public.receipts (payment_id) where receipt_type = 'standard';
create index on public.receipts (user_id, created_at desc);
call private.open_to_owners('receipts');

-- Payment ids are counted up, so anybody can guess one. A line, part or receipt hung on a foreign sale would take
-- the place of that sale's own.
create policy own_payment on public.payment_items as restrictive to authenticated
  using (true) with check (exists (select from public.payments parent where parent.id = payment_id));
create policy own_payment on public.payment_parts as restrictive to authenticated
  using (true) with check (exists (select from public.payments parent where parent.id = payment_id));
create policy own_payment on public.receipts as restrictive to authenticated
  using (true) with check (exists (select from public.payments parent where parent.id = payment_id));

-- What customers have bought. Once for each statement and customer, and only by what the statement changed: neither the
-- customer's other sales are counted, nor are those of a customer who is being deleted gone through one by one.
create function private.customer_totals() returns trigger language plpgsql as $$
declare
  change record;
begin
  -- In the order of ids, so that two sales moving between the same customers cannot block each other.
  for change in execute format(
    'select customer_id, sum(sign) as visits, sum(sign * amount) as spent,
       max(created_at) filter (where sign > 0) as latest, max(created_at) filter (where sign < 0) as latest_removed
     from (%s) sale
     where customer_id is not null and private.is_purchase(payment_status)
     group by customer_id order by customer_id',
    case tg_op
      when 'INSERT' then 'select 1 as sign, * from added'
      when 'DELETE' then 'select -1 as sign, * from removed'
      else 'select 1 as sign, * from added union all select -1, * from removed'
    end
  ) loop
    continue when change.visits = 0 and change.spent = 0 and change.latest = change.latest_removed;
    update public.customers
    set total_visits = total_visits + change.visits, total_spent = total_spent + change.spent,
      last_visited = greatest(last_visited, change.latest)
    where id = change.customer_id;
    -- The row is locked by now, so every sale that another register has stored meanwhile is seen.
    update public.customers
    set last_visited = (
      select max(created_at) from public.payments
      where customer_id = change.customer_id and private.is_purchase(payment_status)
    )
    where id = change.customer_id and last_visited = change.latest_removed;
  end loop;
  return null;
end
$$;
create trigger add_to_customer after insert on public.payments
  referencing new table as added for each statement execute function private.customer_totals();
create trigger take_from_customer after delete on public.payments
  referencing old table as removed for each statement execute function private.customer_totals();
create trigger move_between_customers after update on public.payments
  referencing old table as removed new table as added for each statement execute function private.customer_totals();

-- Storing a sale

-- A sale, its stock and the closing of its ticket are requests of their own, and may arrive at the same moment.
-- Whichever comes second waits for the other, and then sees what that has written. All take their locks in one order,
-- so that no two wait for each other: the tickets of the business, a sale by its "client_txn_id", its row, its
-- customer, the sale by its reference, stock, points.
create function private.lock_sale(owner uuid, name text) returns void language sql as $$
  select pg_advisory_xact_lock(hashtextextended('sale ' || name || ' of ' || owner, 0))
$$;

-- What a sale that is sent again changes of the stored one: gaps are filled, and newer statuses are taken (a later
-- payment of a credit sale, another date). Amount and reference stay.
create function private.merge_payment(stored public.payments, sent public.payments) returns public.payments
language plpgsql stable as $$
declare
  merged public.payments := stored;
begin
  merged.client_txn_id := coalesce(stored.client_txn_id, sent.client_txn_id);
  merged.customer_id := coalesce(stored.customer_id, sent.customer_id);
  merged.location_id := coalesce(stored.location_id, sent.location_id);
  merged.team_member_id := coalesce(stored.team_member_id, sent.team_member_id);
  merged.shift_log_id := coalesce(stored.shift_log_id, sent.shift_log_id);

  if sent.updated_at <= stored.updated_at then
    -- "updated_at" is compared with device times. Left alone in a changed row, it would be set to now.
    if merged is distinct from stored then
      merged.updated_at := stored.updated_at + interval '1 microsecond';
    end if;
    return merged;
  end if;

  merged.updated_at := sent.updated_at;
  merged.created_at := sent.created_at;
  sent.payment_status := coalesce(sent.payment_status, stored.payment_status);
  -- Money that is in stays in, with the answer that confirmed it.
  if private.is_received(stored.payment_status) and not private.is_received(sent.payment_status) then
    return merged;
  end if;
  merged.payment_status := sent.payment_status;
  merged.callback_status := coalesce(sent.callback_status, stored.callback_status);
  merged.status_reason := sent.status_reason;
  -- The device may not know what a gateway has told the backend.
  merged.response_order_id := coalesce(sent.response_order_id, stored.response_order_id);
  merged.response_code := coalesce(sent.response_code, stored.response_code);
  merged.response_desc := coalesce(sent.response_desc, stored.response_desc);
  merged.response_source := coalesce(sent.response_source, stored.response_source);
  merged.provider_reference := coalesce(sent.provider_reference, stored.provider_reference);
  merged.provider_metadata := coalesce(sent.provider_metadata, stored.provider_metadata);
  return merged;
end
$$;

create function private.add_payment_items(payment public.payments, items jsonb) returns void language plpgsql as $$
declare
  lines public.payment_items[];
begin
  select array_agg(line order by position) into lines
  from jsonb_array_elements(private.unwrap(items)) with ordinality sent (value, position),
    private.read_row(
      null::public.payment_items, value || jsonb_build_object('payment_id', payment.id, 'user_id', payment.user_id)
    ) line;
  -- When all its lines have other ids, they came with the online insert and are the same ones.
  if not exists (select from public.payment_items where payment_id = payment.id)
    or exists (
      select from public.payment_items where payment_id = payment.id and id in (select id from unnest(lines))
    )
  then
    -- A line that arrived before its variation was stored without it.
    update public.payment_items stored
    set item_id = coalesce(stored.item_id, sent.item_id),
      variation_id = coalesce(stored.variation_id, sent.variation_id)
    from unnest(lines) sent
    where stored.id = sent.id and stored.payment_id = payment.id
      and (stored.item_id is null or stored.variation_id is null);
    insert into public.payment_items select * from unnest(lines) on conflict do nothing;
  end if;
end
$$;

-- The register sends the parts of a split sale inside its summary: {"split": {"total", "parts"}}.
create function private.add_payment_parts(payment public.payments) returns void language sql as $$
  insert into public.payment_parts (
    payment_id, part_index, payment_method, network_name, amount, reference, user_id, location_id, created_at
  )
  select payment.id, position - 1, part ->> 'paymentMethod', part ->> 'displayMethod',
    coalesce((part ->> 'amount')::numeric, 0), payment.reference || '-' || position, payment.user_id,
    payment.location_id, payment.created_at
  from jsonb_path_query(private.unwrap(to_jsonb(payment.response_desc)), '$.split.parts[*]')
    with ordinality summary (part, position)
  where payment.api_source = 'SPLIT'
    and not exists (select from public.payment_parts stored where stored.payment_id = payment.id)
  on conflict do nothing
$$;

-- Stores a sale that was made offline: once, however often and from however many sides it arrives. "client_txn_id"
-- is its identity, also when the payment came from a plain insert while the register was online.
create function public.sync_offline_payment(p_payment jsonb, p_items jsonb default '[]') returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller();
  sent payments := private.read_row(null::payments, p_payment);
  stored payments;
  merged payments;
  is_created boolean := false;
begin
  if sent.client_txn_id is null or sent.reference is null then
    raise exception 'A sale needs a "client_txn_id" and a "reference"' using errcode = 'invalid_parameter_value';
  end if;
  sent.user_id := owner;
  sent.api_source := coalesce(sent.api_source, 'OFFLINE');
  sent.payment_status := coalesce(sent.payment_status, 'completed');
  sent.discount_amount := coalesce(sent.discount_amount, 0);
  sent.created_at := coalesce(sent.created_at, now());
  sent.updated_at := coalesce(sent.updated_at, now());

  loop
    select * into stored from payments
    where user_id = owner
      and (client_txn_id = sent.client_txn_id or (reference = sent.reference and amount = sent.amount))
    order by client_txn_id is not distinct from sent.client_txn_id desc
    limit 1
    for update;
    exit when found;
    -- Another amount: another sale that drew the same reference. Refused, it would be sent again for ever.
    if exists (
      select from payments where user_id = owner and reference = sent.reference and amount <> sent.amount
    ) then
      sent.reference := sent.reference || '-' || left(sent.client_txn_id::text, 8);
    end if;
    insert into payments overriding user value select sent.* on conflict do nothing returning * into stored;
    is_created := found;
    -- Otherwise the same sale has just arrived from another side.
    exit when is_created;
  end loop;

  merged := private.merge_payment(stored, private.read_row(stored, p_payment));
  if not is_created and merged is distinct from stored then
    update payments set
      client_txn_id = merged.client_txn_id,
      customer_id = merged.customer_id,
      location_id = merged.location_id,
      team_member_id = merged.team_member_id,
      shift_log_id = merged.shift_log_id,
      payment_status = merged.payment_status,
      callback_status = merged.callback_status,
      status_reason = merged.status_reason,
      response_order_id = merged.response_order_id,
      response_code = merged.response_code,
      response_desc = merged.response_desc,
      response_source = merged.response_source,
      provider_reference = merged.provider_reference,
      provider_metadata = merged.provider_metadata,
      created_at = merged.created_at,
      updated_at = merged.updated_at
    where id = stored.id
    returning * into stored;
  end if;
  perform private.add_payment_items(stored, p_items);
  perform private.add_payment_parts(stored);

  return jsonb_build_object(
    'payment', to_jsonb(stored),
    'items', coalesce(
      (select jsonb_agg(to_jsonb(line) order by created_at, id) from payment_items line where payment_id = stored.id),
      '[]'
    ),
    'created', is_created
  );
end
$$;

-- Payment gateways

create table public.payment_provider_settings (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null,
  country_code text not null,
  context text not null,
  provider text not null,
  is_active boolean not null default true,
  config jsonb not null default '{}',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (user_id, country_code, context, provider)
);
call private.open_to_owners('payment_provider_settings');
revoke insert, update, delete on public.payment_provider_settings from authenticated;

create table public.payment_callbacks (
  id uuid primary key default gen_random_uuid(),
  user_id uuid default auth.uid(),
  payment_id bigint,
  reference text,
  order_id text,
  response_code text,
  response_desc text,
  source text,
  payload jsonb,
  created_at timestamptz not null default now()
);
call private.open_to_owners('payment_callbacks');

create table public.payment_reconciliations (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  reference text,
  status text,
  payload jsonb,
  created_at timestamptz not null default now()
);
call private.open_to_owners('payment_reconciliations');

-- The secret in the address at which a gateway reports on a payment. Not unique: a sale is never refused over it.
create function private.callback_token(callback text) returns text language sql immutable as $$
  select substring(callback from '[?&]token=([^&]{16,64})')
$$;
create index payments_callback_token_idx on public.payments (private.callback_token(callback), id)
  where private.callback_token(callback) is not null;

-- For the function "payment-callback" alone. Whoever copies a token into a later payment gains nothing by it.
create function public.find_payment_by_callback_token(p_token text)
returns table (id bigint, user_id uuid, reference text, hash text, amount numeric)
language sql stable set search_path = public, pg_temp as $$
  select id, user_id, reference, hash, amount from payments
  where private.callback_token(callback) = p_token order by id limit 1
$$;

-- The older form of sales

create table public.pos_transactions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  reference_number text,
  payment_method text,
  payment_provider text,
  payment_reference text,
  notes text,
  payment_status text not null default 'Pending',
  total_amount numeric not null default 0,
  customer_id uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
call private.open_to_owners('pos_transactions');

create table public.pos_transaction_items (
  id uuid primary key default gen_random_uuid(),
  transaction_id uuid not null references public.pos_transactions (id) on delete cascade,
  item_id uuid,
  quantity numeric not null default 0,
  price_per_unit numeric not null default 0,
  discount_amount numeric not null default 0,
  total_price numeric not null default 0,
  created_at timestamptz not null default now()
);
create index on public.pos_transaction_items (item_id);
call private.open_to_owners(
  'pos_transaction_items', 'exists (select from public.pos_transactions parent where parent.id = transaction_id)'
);

-- One request is one transaction. A stub that agreed would report half-stored sales as stored.
create function private.refuse_transaction() returns void language plpgsql as $$
begin
  raise exception 'Transactions over several requests are not supported' using errcode = 'feature_not_supported';
end
$$;
create function public.begin_transaction() returns void
language sql set search_path = public, pg_temp as 'select private.refuse_transaction()';
create function public.commit_transaction(client_id text) returns void
language sql set search_path = public, pg_temp as 'select private.refuse_transaction()';
create function public.rollback_transaction(client_id text) returns void
language sql set search_path = public, pg_temp as 'select private.refuse_transaction()';

-- Invoices

create table public.invoices (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  total_amount numeric,
  discount_amount numeric,
  tax_amount numeric,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.invoices (user_id);
call private.open_to_owners('invoices');

create table public.invoice_items (
  id uuid primary key default gen_random_uuid(),
  invoice_id uuid not null references public.invoices (id) on delete cascade,
  name text,
  quantity numeric not null default 0,
  total_price numeric not null default 0
);
call private.open_to_owners(
  'invoice_items', 'exists (select from public.invoices parent where parent.id = invoice_id)'
);

create table public.invoice_payments (
  id uuid primary key default gen_random_uuid(),
  invoice_id uuid not null references public.invoices (id) on delete cascade,
  amount numeric not null default 0,
  payment_method text,
  payment_date timestamptz,
  created_at timestamptz not null default now()
);
call private.open_to_owners(
  'invoice_payments', 'exists (select from public.invoices parent where parent.id = invoice_id)'
);

grant execute on function
  public.sync_offline_payment, public.begin_transaction, public.commit_transaction, public.rollback_transaction
to authenticated;
