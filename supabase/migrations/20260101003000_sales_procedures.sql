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

-- For the function "payment-callback" alone. Whoever copies a token into a later payment gains nothing by it.
create function public.find_payment_by_callback_token(p_token text)
returns table (id bigint, user_id uuid, reference text, hash text, amount numeric)
language sql stable set search_path = public, pg_temp as $$
  select id, user_id, reference, hash, amount from payments
  where private.callback_token(callback) = p_token order by id limit 1
$$;

-- The one way in which a sale changes stock: as a difference, once per movement.
create function public.record_inventory_movement(
  p_variation_id uuid,
  p_movement_type text,
  p_quantity_delta numeric,
  p_client_movement_id uuid,
  p_location_id uuid default null,
  p_reference_type text default null,
  p_reference_id text default null,
  p_actor_type text default 'system',
  p_actor_team_member_id uuid default null,
  p_allow_negative boolean default false,
  p_occurred_at timestamptz default null
) returns jsonb
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller();
  stock integer;
  is_applied boolean := false;
  is_duplicate boolean;
begin
  insert into inventory_movements (
    id, variation_id, item_id, quantity_delta, movement_type, reference_type, reference_id, location_id, user_id,
    actor_type, actor_team_member_id, allow_negative, created_at
  ) values (
    p_client_movement_id, p_variation_id,
    (select item_id from pos_variations where id = p_variation_id and user_id = owner),
    p_quantity_delta, p_movement_type, p_reference_type, p_reference_id, p_location_id, owner,
    coalesce(p_actor_type, 'system'), p_actor_team_member_id, coalesce(p_allow_negative, false),
    coalesce(p_occurred_at, now())
  ) on conflict do nothing;
  is_duplicate := not found;

  if not is_duplicate then
    perform set_config('private.stock_booked', 'on', true);
    update pos_variations variation
    set stock_quantity = greatest(0, trunc(variation.stock_quantity + p_quantity_delta)),
      -- Just after the sale, so that an edit made later on the same device stays newer. It must move a little in any
      -- case: left alone, it would be set to now.
      updated_at = greatest(
        variation.updated_at + interval '1 microsecond',
        least(now(), p_occurred_at + interval '1 millisecond')
      )
    from pos_items item
    where variation.id = p_variation_id and variation.user_id = owner and variation.track_stock
      and item.id = variation.item_id and item.user_id = owner and item.track_stock;
    is_applied := found;
    perform set_config('private.stock_booked', 'off', true);
  end if;

  select stock_quantity into stock from pos_variations where id = p_variation_id and user_id = owner;
  return jsonb_build_object('applied', is_applied, 'duplicate', is_duplicate, 'stock_quantity', stock);
end
$$;

-- A recount with its reason. The type and notes go into the ledger; the other figures are the device's own view.
create function public.adjust_variation_stock_and_log(
  p_variation_id uuid,
  p_new_stock_quantity numeric,
  p_user_id uuid,
  p_adjustment_type text,
  p_adjustment_amount numeric,
  p_previous_stock numeric,
  p_notes text default null
) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller(p_user_id);
  stock integer := greatest(0, trunc(p_new_stock_quantity));
  variation pos_variations;
begin
  select * into variation from pos_variations where id = p_variation_id and user_id = owner for no key update;
  if not found then
    raise exception 'Variation not found' using errcode = 'no_data_found';
  end if;
  insert into inventory_movements (
    variation_id, item_id, quantity_delta, movement_type, location_id, user_id, notes
  ) values (
    variation.id, variation.item_id, stock - private.ledger_sum(variation.id, owner), p_adjustment_type,
    variation.location_id, owner, p_notes
  );
  perform set_config('private.stock_booked', 'on', true);
  update pos_variations set stock_quantity = stock where id = variation.id;
  perform set_config('private.stock_booked', 'off', true);
end
$$;

-- "amount" is what the customer paid, so a cart discount is already off. A complimentary sale is given away in full.
create function public.get_unified_sales_report(
  p_user_id uuid,
  p_start timestamptz,
  p_end timestamptz,
  p_location_ids uuid[] default null
) returns table (
  net_sales numeric,
  discounts numeric,
  gross_sales numeric,
  tax_collected numeric,
  cogs numeric,
  transaction_count integer,
  payment_channels jsonb
)
language plpgsql stable set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller(p_user_id);
begin
  return query
  with sale as (
    select id, amount, discount_amount, nullif(trim(payment_method), '') as method,
      lower(api_source) = 'complimentary' or coalesce(lower(trim(payment_method)) = 'complimentary', false) as is_free
    from payments
    where user_id = owner and private.is_received(payment_status) and created_at between p_start and p_end
      and (p_location_ids is null or location_id = any (p_location_ids))
  ),
  line as (
    select payment_id, sum(total_price) as total, sum(payment_items.discount_amount) as discount,
      sum(tax_amount) as tax, sum(quantity * coalesce(cost_price, 0)) as cost
    from payment_items left join pos_variations on pos_variations.id = variation_id
    where payment_id in (select id from sale)
    group by payment_id
  ),
  entry as (
    select
      case when is_free then 0 else total - cart_discount end as net,
      line_discount + case when is_free then total else cart_discount end as discount,
      tax,
      cost
    from (
      select is_free, discount_amount as cart_discount, coalesce(total, amount + discount_amount) as total,
        coalesce(discount, 0) as line_discount, coalesce(tax, 0) as tax, coalesce(cost, 0) as cost
      from sale left join line on payment_id = id
    ) sold
    union all
    select paid.amount, coalesce(discount_amount * share, 0), coalesce(tax_amount * share, 0), 0
    from invoice_payments paid
    join invoices on invoices.id = invoice_id
    cross join lateral (select paid.amount / nullif(total_amount, 0) as share) part_of_invoice
    where user_id = owner and coalesce(payment_date, paid.created_at) between p_start and p_end
      and (p_location_ids is null or location_id = any (p_location_ids))
  ),
  channel as (
    select name, sum(case when is_free then 0 else paid end) as paid
    from (
      select is_free, amount as paid, case
        when lower(method) = 'cash' then 'Cash'
        when lower(method) = 'cheque' then 'Cheque'
        when lower(method) = 'others' then 'Others'
        when lower(method) = 'gift or certificate' then 'Gift Certificate'
        when is_free then 'Complimentary'
        else coalesce(method, 'Unknown')
      end as name
      from sale where not exists (select from payment_parts where payment_id = sale.id)
      union all
      select is_free, part.amount, upper(left(label, 1)) || substr(label, 2)
      from sale
      join payment_parts part on payment_id = sale.id
      cross join lateral (
        select coalesce(nullif(trim(network_name), ''), nullif(trim(part.payment_method), ''), 'Unknown') as label
      ) named
    ) received
    group by name
  )
  select coalesce(sum(net), 0), coalesce(sum(discount), 0), coalesce(sum(net + discount), 0), coalesce(sum(tax), 0),
    coalesce(sum(cost), 0), count(*)::integer,
    (select jsonb_agg(jsonb_build_object('name', name, 'netSales', paid) order by paid desc, name) from channel)
  from entry;
end
$$;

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

grant execute on function
  public.sync_offline_payment, public.record_inventory_movement, public.adjust_variation_stock_and_log,
  public.get_unified_sales_report, public.begin_transaction, public.commit_transaction, public.rollback_transaction
to authenticated;
