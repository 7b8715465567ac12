-- A shop may sell more than it has counted. The stock then stops at 0, but the ledger goes below. Until the next count,
-- the stock may be ahead by as much as the ledger was below 0 after such a sale.
create or replace view public.inventory_balance_drift with (security_invoker = true) as
select variation_id, cached_balance, ledger_sum, cached_balance - ledger_sum as drift, location_id
from (
  select id as variation_id, stock_quantity as cached_balance, location_id, user_id,
    (
      select coalesce(sum(quantity_delta), 0) from public.inventory_movements
      where variation_id = variation.id and user_id = variation.user_id
    ) as ledger_sum
  from public.pos_variations variation
  where is_active and track_stock
    and (select is_active and track_stock from public.pos_items item where item.id = variation.item_id)
) stock
where cached_balance <> ledger_sum and cached_balance not between ledger_sum and ledger_sum + (
  select greatest(0, -min(balance)) from (
    select allow_negative, created_at, sum(quantity_delta) over (order by created_at, id) as balance,
      max(created_at) filter (where counted is not null or movement_type = 'recount') over () as last_count
    from public.inventory_movements
    where variation_id = stock.variation_id and user_id = stock.user_id
  ) ledger
  where allow_negative and (last_count is null or created_at > last_count)
);
