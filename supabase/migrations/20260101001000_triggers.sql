-- Definer, because sign-up runs as the platform's own role. A failure here would refuse the new account, while the
-- register writes the profile itself when it is missing.
create function private.new_account() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  insert into profiles (id) values (new.id) on conflict do nothing;
  return new;
exception when others then
  raise warning 'No profile made for account %: %', new.id, sqlerrm;
  return new;
end
$$;
create trigger new_account after insert on auth.users
  for each row execute function private.new_account();

-- Definer, because other profiles are not readable. The first name of a new business is a person's, and passes.
create function private.unique_username() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if old.username <> '' and new.username <> '' and new.username <> old.username
    and exists (select from profiles where username = new.username and id <> new.id)
  then
    raise exception 'Username already exists. Please choose another.' using errcode = 'unique_violation';
  end if;
  return new;
end
$$;
create trigger unique_username before update of username on public.profiles
  for each row execute function private.unique_username();

create function private.own_unit() returns trigger language plpgsql as $$
begin
  new.is_system := new.is_system and new.user_id is null;
  return new;
end
$$;
create trigger own_unit before insert or update on public.pos_units
  for each row execute function private.own_unit();

create function private.raise_version() returns trigger language plpgsql as $$
begin
  new.version := old.version;
  if new is distinct from old then
    new.version := old.version + 1;
  end if;
  return new;
end
$$;
create trigger raise_version before update on public.location_pos_policies
  for each row execute function private.raise_version();

-- Whether the money of a payment is in. Older rows have no status.
create function private.is_received(payment_status text) returns boolean language sql immutable as $$
  select coalesce(lower(payment_status), '') in ('', 'paid', 'success', 'completed')
$$;

-- Paid, or bought on credit.
create function private.is_purchase(payment_status text) returns boolean language sql immutable as $$
  select private.is_received(payment_status) or lower(payment_status) in ('unpaid', 'partial')
$$;

create function private.customer_totals() returns trigger language plpgsql as $$
declare
  customer uuid;
  was_counted boolean := tg_op <> 'INSERT' and private.is_purchase(old.payment_status);
  is_counted boolean := tg_op <> 'DELETE' and private.is_purchase(new.payment_status);
begin
  -- Added on: a recount would make every register wait for the whole history of a regular customer.
  if not was_counted then
    update public.customers
    set total_visits = total_visits + 1, total_spent = total_spent + new.amount,
      last_visited = greatest(last_visited, new.created_at)
    where id = new.customer_id and is_counted;
    return null;
  end if;
  if is_counted and (new.customer_id, new.amount, new.created_at)
    is not distinct from (old.customer_id, old.amount, old.created_at)
  then
    return null;
  end if;
  -- In the order of ids, so that two sales moving between the same customers cannot block each other.
  for customer in
    select distinct id from unnest(array[old.customer_id, new.customer_id]) id where id is not null order by id
  loop
    -- Locked first: the recount then sees every sale that another register has stored meanwhile. A sale that is
    -- just being stored holds the customer's key, so a full lock here would block two of them for good.
    perform from public.customers where id = customer for no key update;
    update public.customers
    set (total_visits, total_spent, last_visited) = (
      select count(*), coalesce(sum(amount), 0), max(created_at) from public.payments
      where customer_id = customer and private.is_purchase(payment_status)
    )
    where id = customer;
  end loop;
  return null;
end
$$;
create trigger customer_totals
  after insert or delete or update of customer_id, amount, created_at, payment_status on public.payments
  for each row execute function private.customer_totals();

-- What the ledger of an owner's variation adds up to. Anybody may have recorded movements of an unknown id, so only
-- the owner's count.
create function private.ledger_sum(of_variation uuid, of_owner uuid) returns numeric language sql stable as $$
  select coalesce(sum(quantity_delta), 0) from public.inventory_movements
  where variation_id = of_variation and user_id = of_owner
$$;

-- Definer, because the ledger is closed to clients. The stock procedures book their own movements: they set
-- "private.stock_booked" for the time of their update.
create function private.book_stock_edit() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  missing numeric;
begin
  if current_setting('private.stock_booked', true) = 'on'
    or (tg_op = 'UPDATE' and new.stock_quantity = old.stock_quantity)
  then
    return null;
  end if;
  missing := new.stock_quantity - private.ledger_sum(new.id, new.user_id);
  if missing <> 0 then
    insert into inventory_movements (variation_id, item_id, quantity_delta, movement_type, location_id, user_id)
    values (
      new.id, new.item_id, missing, case tg_op when 'INSERT' then 'opening_balance' else 'recount' end,
      new.location_id, new.user_id
    );
  end if;
  return null;
end
$$;
create trigger book_stock_edit after insert or update of stock_quantity on public.pos_variations
  for each row execute function private.book_stock_edit();

create function private.bill_status(stored text, amount numeric, paid numeric) returns text
language sql immutable as $$
  select case
    when paid > 0 and paid >= round(amount, 2) then 'paid'
    when stored = 'overdue' then 'overdue'
    when paid > 0 then 'partial'
    else 'outstanding'
  end
$$;

create function private.pay_bill() returns trigger language plpgsql as $$
declare
  bill public.pos_expenses;
begin
  if tg_op <> 'INSERT' then
    update public.pos_expenses
    set paid_amount = paid_amount - old.amount,
      status = private.bill_status(status, amount, paid_amount - old.amount)
    where id = old.expense_id;
    if tg_op = 'DELETE' then
      return old;
    end if;
  end if;

  select * into bill from public.pos_expenses where id = new.expense_id for no key update;
  if not found then
    raise exception 'Bill not found' using errcode = 'no_data_found';
  end if;
  -- An upsert of a stored payment comes by here as well, before its conflict is found.
  if tg_op = 'INSERT' and exists (select from public.pos_expense_payments where id = new.id) then
    return new;
  end if;
  new.amount := round(new.amount, 2);
  if new.amount <= 0 then
    raise exception 'Payment amount must be greater than 0' using errcode = 'check_violation';
  end if;
  if new.amount > round(bill.amount, 2) - bill.paid_amount then
    raise exception 'Payment exceeds the remaining amount' using errcode = 'check_violation';
  end if;
  update public.pos_expenses
  set paid_amount = paid_amount + new.amount,
    status = private.bill_status(status, amount, paid_amount + new.amount)
  where id = new.expense_id;
  return new;
end
$$;
create trigger pay_bill before insert or delete or update of amount, expense_id on public.pos_expense_payments
  for each row execute function private.pay_bill();

-- Definer, because a device that changes hands brings a token which still belongs to the account before.
create function private.take_push_token() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  delete from pos_push_tokens where token = new.token and user_id <> new.user_id;
  return new;
end
$$;
create trigger take_push_token before insert on public.pos_push_tokens
  for each row execute function private.take_push_token();
