-- A year of a busy shop within the time that a request has. Each line is looked at once: only where a cost has changed
-- is it held against the time of its sale, and what was given away is worked out apart.
create or replace function public.get_unified_sales_report(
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
    select id, amount, discount_amount, created_at, nullif(trim(payment_method), '') as method,
      lower(api_source) = 'complimentary' or coalesce(lower(trim(payment_method)) = 'complimentary', false) as is_free
    from payments
    where user_id = owner and private.is_received(payment_status) and created_at between p_start and p_end
      and (p_location_ids is null or location_id = any (p_location_ids))
  ),
  entry as (
    -- A sale without lines is one of its amount.
    select 0 as count, coalesce(total_price, amount + sale.discount_amount) as net,
      coalesce(line.discount_amount, 0) as discount, coalesce(tax_amount, 0) as tax,
      quantity * case
        when past_costs is null then cost_price else private.cost_at(variation, sale.created_at)
      end as cost
    from sale
    left join payment_items line on payment_id = sale.id
    left join pos_variations variation on variation.id = variation_id
    union all
    select 1, -discount_amount, discount_amount, 0, 0 from sale
    union all
    select 0, -given_away, given_away, -round(tax * free_share, 2), 0
    from sale
    cross join lateral (
      select case when is_free then 1 else least(1, coalesce(sum(part.amount) / nullif(sale.amount, 0), 0)) end
        as free_share
      from payment_parts part
      where payment_id = sale.id and lower(trim(part.payment_method)) = 'complimentary'
    ) given
    cross join lateral (
      select coalesce(sum(total_price), amount + discount_amount) as total, coalesce(sum(tax_amount), 0) as tax
      from (select total_price, tax_amount from payment_items where payment_id = sale.id) line
    ) lines
    cross join lateral (select round((total - discount_amount) * free_share, 2) as given_away) gift
    where free_share > 0
    union all
    select 1, paid.amount, coalesce(discount_amount * share, 0), coalesce(tax_amount * share, 0), 0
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
      select is_free or lower(trim(part.payment_method)) = 'complimentary', part.amount,
        upper(left(label, 1)) || substr(label, 2)
      from sale
      join payment_parts part on payment_id = sale.id
      cross join lateral (
        select coalesce(nullif(trim(network_name), ''), nullif(trim(part.payment_method), ''), 'Unknown') as label
      ) named
    ) received
    group by name
  )
  select coalesce(sum(net), 0), coalesce(sum(discount), 0), coalesce(sum(net + discount), 0), coalesce(sum(tax), 0),
    coalesce(sum(cost), 0), coalesce(sum(entry.count), 0)::integer,
    (select jsonb_agg(jsonb_build_object('name', name, 'netSales', paid) order by paid desc, name) from channel)
  from entry;
end
$$;

-- Without it the planner expects a fiftieth of the sales, and looks up the lines of each by its key.
create statistics public.payments_received on (coalesce(lower(payment_status), '')) from public.payments;

-- Somebody else's rows take no place: whose they are is part of the key.
alter table public.loyalty_transactions
  drop constraint loyalty_transactions_idempotency_key_key, add unique (user_id, idempotency_key);
drop policy own_payment on public.loyalty_transactions;

alter table private.deleted_items drop constraint deleted_items_pkey, add primary key (user_id, id);
drop index private.deleted_items_user_id_idx;
create or replace function private.keep_deleted_item() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  insert into private.deleted_items
  select old.id, id, to_jsonb(old) from auth.users where id = old.user_id -- The whole account may be going.
  on conflict (user_id, id) do update set item = excluded.item;
  return old;
end
$$;

-- A sale may arrive after its ticket, and again from a device that has not heard of the first payment. One that still
-- waits for its money is no sale when that comes.
create or replace function private.keep_paid_twice() returns trigger language plpgsql as $$
begin
  if tg_op = 'UPDATE' then
    if old.payment_status = 'Paid Twice' and private.is_received(new.payment_status) then
      new.payment_status := old.payment_status;
      new.callback_status := old.callback_status;
      new.status_reason := old.status_reason;
    end if;
  elsif new.client_txn_id is not null
    and (private.is_purchase(new.payment_status) or lower(new.payment_status) = 'pending')
  then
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

-- An order of the web storefront that arrives while a location is deleted.
create or replace function private.find_sellers() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Locked, so that a deletion at the same moment either waits and finds the order, or is seen here.
  perform from public.pos_locations where user_id = new.business_owner_id order by id for share;
  -- The storefront may not have heard of a deletion yet.
  if exists (select from public.pos_locations where id = new.location_id and not is_active) then
    new.location_id := null;
  end if;
  new.sold_at := array(
    select distinct place.id
    from jsonb_path_query(new.line_items, '$[*].itemId') ordered (id)
    join public.pos_items item on item.id::text = lower(ordered.id #>> '{}')
    join public.pos_locations place on place.id = item.location_id and place.is_active
    where new.location_id is null and item.user_id = new.business_owner_id
    order by place.id
  );
  return new;
end
$$;

comment on table public.pos_locations is
  'Deleted by "is_active". What becomes of its staff, tickets and online orders stands in 20261228000400_team.sql, '
  '20261228001100_tickets.sql, 20261228003500_left_by_deleted_locations.sql and 20261228004000_reports_and_small_holes.sql.';
