-- A deleted customer is taken off all their sales: there is nothing to look up then.
create or replace trigger drop_missing_refs before insert or update on public.payments
  for each row when (new.customer_id is not null)
  execute function private.drop_missing_refs('customer_id', 'customers');

-- Once for each statement and customer, and only by what the statement changed: neither the customer's other sales are
-- counted, nor are those of a customer who is being deleted gone through one by one.
create or replace function private.customer_totals() returns trigger language plpgsql as $$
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

drop trigger customer_totals on public.payments;
create trigger add_to_customer after insert on public.payments
  referencing new table as added for each statement execute function private.customer_totals();
create trigger take_from_customer after delete on public.payments
  referencing old table as removed for each statement execute function private.customer_totals();
create trigger move_between_customers after update on public.payments
  referencing old table as removed new table as added for each statement execute function private.customer_totals();

-- The last sale of a customer is found without reading the others.
create index on public.payments (customer_id, created_at);
drop index public.payments_customer_id_idx;
