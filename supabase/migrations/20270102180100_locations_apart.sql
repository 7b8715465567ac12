-- A location closes when its own sales and stock are in order: the checks before a day is closed tell whose each row is.
create or replace view public.unattributed_payments with (security_invoker = true) as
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

create or replace view public.suspected_duplicate_payments with (security_invoker = true) as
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

create or replace view public.inventory_balance_drift with (security_invoker = true) as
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
