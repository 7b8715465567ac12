-- A sold line keeps the cost of its time: a new cost price says nothing of what was sold before. What was sold before any
-- cost was known takes the first one. So a variation remembers what it has cost, and until when: a sale may come days
-- after it was made, and later than a new cost.
alter table public.pos_variations add column past_costs jsonb;

create function private.note_past_cost() returns trigger language plpgsql as $$
begin
  new.past_costs := old.past_costs;
  -- 0 stands for a cost that nobody has entered.
  if old.cost_price > 0 and new.cost_price is distinct from old.cost_price then
    new.past_costs := coalesce(old.past_costs, '[]') || jsonb_build_object('cost', old.cost_price, 'until', now());
  end if;
  return new;
end
$$;

create trigger note_past_cost before update of cost_price, past_costs on public.pos_variations
for each row execute function private.note_past_cost();

-- The register's reports count by the same rule (src/services/domain/reports/counted-sales.ts).
create function private.cost_at(variation public.pos_variations, sold_at timestamptz) returns numeric
language sql stable as $$
  select coalesce(
    (
      select (past ->> 'cost')::numeric from jsonb_array_elements(variation.past_costs) with ordinality as noted (past, place)
      where (past ->> 'until')::timestamptz > sold_at
      order by place limit 1
    ),
    variation.cost_price
  )
$$;

-- As before, but for the costs.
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
