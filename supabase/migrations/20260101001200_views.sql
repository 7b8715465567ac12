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

-- The next three look for sales and stock to put right before a day is closed. They look back a week, because one
-- old row would otherwise stand in the way for ever.
create view public.unattributed_payments with (security_invoker = true) as
select id, reference, amount, payment_method, created_at
from public.payments
where private.is_received(payment_status)
  and created_at >= now() - interval '7 days'
  and team_member_id is null
  and not exists (
    select from public.shift_logs log where log.id = payments.shift_log_id and log.team_member_id is not null
  );

-- A window over the sales before each one, because joining a busy week with itself takes minutes.
create view public.suspected_duplicate_payments with (security_invoker = true) as
select
  a.id as payment_id_a,
  b.id as payment_id_b,
  b.amount,
  b.payment_method,
  b.created_at as created_at_b,
  extract(epoch from b.created_at - a.created_at) as seconds_apart
from (
  select id, amount, payment_method, created_at,
    array_agg(id) over before as ids, array_agg(created_at) over before as times
  from public.payments
  where private.is_received(payment_status) and created_at >= now() - interval '7 days'
  window before as (
    partition by user_id, location_id, amount, payment_method
    order by created_at range between interval '180 seconds' preceding and current row
  )
) b
cross join lateral unnest(b.ids, b.times) a (id, created_at)
where (a.created_at, a.id) < (b.created_at, b.id);

create view public.inventory_balance_drift with (security_invoker = true) as
select
  variation.id as variation_id,
  variation.stock_quantity as cached_balance,
  coalesce(ledger.total, 0) as ledger_sum,
  variation.stock_quantity - coalesce(ledger.total, 0) as drift
from public.pos_variations variation
join public.pos_items item on item.id = variation.item_id
left join (
  select variation_id, user_id, sum(quantity_delta) as total from public.inventory_movements group by 1, 2
) ledger on ledger.variation_id = variation.id and ledger.user_id = variation.user_id
where variation.is_active and variation.track_stock and item.is_active and item.track_stock
  and variation.stock_quantity <> coalesce(ledger.total, 0);

grant select on public.tickets_with_team_info, public.unattributed_payments, public.suspected_duplicate_payments,
  public.inventory_balance_drift to authenticated;
