-- "amount" is what the customer paid, so a cart discount is already off. What was given away, be it a whole sale or a
-- part of a split, brings neither money nor tax.
--
-- The planner's statistics may be weeks older than a busy shop's last month: it then expects a handful of rows and
-- reads a whole list again for each of many thousands. What belongs to a row is looked up by its key here, which stays
-- fast whatever is expected.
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
    select id, amount, discount_amount, created_at, nullif(trim(payment_method), '') as method,
      lower(api_source) = 'complimentary' or coalesce(lower(trim(payment_method)) = 'complimentary', false) as is_free
    from payments
    where user_id = owner and private.is_received(payment_status) and created_at between p_start and p_end
      and (p_location_ids is null or location_id = any (p_location_ids))
  ),
  entry as (
    select
      total - cart_discount - given_away as net,
      line_discount + cart_discount + given_away as discount,
      tax - round(tax * free_share, 2) as tax,
      cost
    from (
      select free_share, discount_amount as cart_discount, coalesce(total, amount + discount_amount) as total,
        coalesce(discount, 0) as line_discount, coalesce(tax, 0) as tax, coalesce(cost, 0) as cost
      from sale
      cross join lateral (
        select sum(total_price) as total, sum(line.discount_amount) as discount, sum(tax_amount) as tax,
          sum(quantity * coalesce((
            select private.cost_at(variation, sale.created_at) from pos_variations variation where id = variation_id
          ), 0)) as cost
        from payment_items line where payment_id = sale.id
      ) lines
      cross join lateral (
        select case when is_free then 1 else least(1, coalesce(sum(part.amount) / nullif(sale.amount, 0), 0)) end
          as free_share
        from payment_parts part
        where payment_id = sale.id and lower(trim(part.payment_method)) = 'complimentary'
      ) given
    ) sold
    cross join lateral (select round((total - cart_discount) * free_share, 2) as given_away) gift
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
    coalesce(sum(cost), 0), count(*)::integer,
    (select jsonb_agg(jsonb_build_object('name', name, 'netSales', paid) order by paid desc, name) from channel)
  from entry;
end
$$;

-- The next three look for sales and stock to put right before a day is closed: an ordinary day ends without findings. A
-- location closes when its own are in order. They look back a week, because one old row would otherwise stand in the
-- way for ever.

-- Where only the owner works nobody clocks in, and what is sold there is the owner's. Staff counts from its first day
-- to its last, so that neither a hiring nor a dismissal changes the days before. An online order needs no cashier.
create view public.unattributed_payments with (security_invoker = true) as
select id, reference, amount, payment_method, created_at, location_id
from public.payments
where private.is_received(payment_status)
  and created_at >= now() - interval '7 days'
  and team_member_id is null
  and not starts_with(api_source, 'ONLINE_MENU')
  and not exists (
    select from public.shift_logs log where log.id = payments.shift_log_id and log.team_member_id is not null
  )
  and exists (
    select from public.team_members member
    left join public.job_roles role on role.id = member.job_role_id
    where member.business_owner_id = payments.user_id
      and member.user_id is distinct from member.business_owner_id
      and lower(trim(coalesce(role.name, ''))) <> 'owner'
      and (member.location_id is null or payments.location_id is null or member.location_id = payments.location_id)
      and member.created_at <= payments.created_at
      and (member.is_active or member.updated_at >= payments.created_at)
  );
grant select on public.unattributed_payments to authenticated;

-- Two customers may buy the same within minutes. One charge that was taken twice has the same ticket, push or reference
-- both times. The storefront's references do not tell its orders apart ("CASH"), their ids do. A window over the sales
-- before each one, because joining a busy week with itself takes minutes.
create view public.suspected_duplicate_payments with (security_invoker = true) as
with recent as (
  select * from public.payments
  where private.is_received(payment_status) and created_at >= now() - interval '7 days'
), trace as (
  select recent.id as payment_id, lower(trim(given)) as name
  from recent
  cross join lateral unnest(array[
    reference, response_order_id, case when not starts_with(api_source, 'ONLINE_MENU') then provider_reference end
  ]) given
  where lower(trim(given)) not in ('', '0', '-', 'n/a', 'null', 'none', 'undefined', 'pending', 'cash')
  union
  select recent.id, 'ticket ' || ticket.id
  from recent
  join public.saved_orders ticket on ticket.paid_by = recent.client_txn_id and ticket.user_id = recent.user_id
  union
  select recent.id, 'ticket ' || ticket.id
  from public.saved_orders ticket
  cross join lateral unnest(ticket.paid_again_by) again
  join recent on recent.client_txn_id = again and recent.user_id = ticket.user_id
  where ticket.paid_again_by <> '{}'
)
select distinct
  a.id as payment_id_a,
  b.id as payment_id_b,
  b.amount,
  b.payment_method,
  b.created_at as created_at_b,
  extract(epoch from b.created_at - a.created_at) as seconds_apart,
  b.location_id
from (
  select recent.*, array_agg(recent.id) over before as ids, array_agg(recent.created_at) over before as times
  from recent
  join trace on trace.payment_id = recent.id
  window before as (
    partition by recent.user_id, recent.location_id, recent.amount, recent.payment_method, trace.name
    order by recent.created_at range between interval '180 seconds' preceding and current row
  )
) b
cross join lateral unnest(b.ids, b.times) a (id, created_at)
where (a.created_at, a.id) < (b.created_at, b.id);
grant select on public.suspected_duplicate_payments to authenticated;

create view public.inventory_balance_drift with (security_invoker = true) as
select variation_id, cached_balance, ledger_sum, cached_balance - ledger_sum as drift, location_id
from (
  select id as variation_id, stock_quantity as cached_balance, location_id,
    (
      select coalesce(sum(quantity_delta), 0) from public.inventory_movements
      where variation_id = variation.id and user_id = variation.user_id
    ) as ledger_sum
  from public.pos_variations variation
  where is_active and track_stock
    and (select is_active and track_stock from public.pos_items item where item.id = variation.item_id)
) counted
where cached_balance <> ledger_sum;
grant select on public.inventory_balance_drift to authenticated;

grant execute on function public.get_unified_sales_report to authenticated;
