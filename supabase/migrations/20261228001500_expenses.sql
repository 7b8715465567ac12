create table public.pos_vendors (
  id uuid primary key default gen_random_uuid(),
  profile_id uuid not null default auth.uid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  name text not null,
  email text,
  phone text,
  address text,
  default_category text,
  bank_account_name text,
  bank_account_number text,
  bank_name text,
  bank_routing_number text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_vendors (profile_id);
call private.open_to_owners('pos_vendors', 'profile_id = (select auth.uid()) and user_id = (select auth.uid())');

create table public.pos_expense_categories (
  category_key text primary key,
  display_name text not null,
  icon text,
  is_active boolean not null default true,
  sort_order integer not null default 0
);
call private.open_to_owners('pos_expense_categories', 'true');
revoke insert, update, delete on public.pos_expense_categories from authenticated;
-- No bill can be saved without a category.
insert into public.pos_expense_categories (sort_order, category_key, display_name) values
  (1, 'advertising', 'Advertising'),
  (2, 'equipment', 'Equipment'),
  (3, 'insurance', 'Insurance'),
  (4, 'inventory', 'Inventory'),
  (5, 'legal_professional', 'Legal & Professional'),
  (6, 'maintenance', 'Maintenance'),
  (7, 'marketing', 'Marketing'),
  (8, 'office_supplies', 'Office Supplies'),
  (9, 'rent', 'Rent'),
  (10, 'salaries_wages', 'Salaries & Wages'),
  (11, 'software', 'Software'),
  (12, 'travel', 'Travel'),
  (13, 'utilities', 'Utilities'),
  (14, 'other', 'Other');

create table public.pos_expenses (
  id uuid primary key default gen_random_uuid(),
  profile_id uuid not null default auth.uid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  vendor_id uuid not null references public.pos_vendors (id),
  amount numeric not null,
  paid_amount numeric not null default 0,
  category text,
  expense_type text,
  due_date date,
  bill_id text,
  message text,
  attachment_url text,
  status text not null default 'outstanding',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pos_expenses (profile_id, location_id, due_date);
call private.open_to_owners('pos_expenses', 'profile_id = (select auth.uid()) and user_id = (select auth.uid())');

create function private.bill_status(stored text, amount numeric, paid numeric) returns text
language sql immutable as $$
  select case
    when paid > 0 and paid >= round(amount, 2) then 'paid'
    when stored = 'overdue' then 'overdue'
    when paid > 0 then 'partial'
    else 'outstanding'
  end
$$;

-- Payments move a bill's status; so must a correction of what is owed, or of the day by which.
create function private.restate_bill() returns trigger language plpgsql as $$
begin
  if new.status <> 'draft' then
    new.status := private.bill_status(
      -- The next run of "update_overdue_expenses" tells whether the new day has passed.
      case when new.due_date is distinct from old.due_date then 'outstanding' else new.status end,
      new.amount, new.paid_amount
    );
  end if;
  return new;
end
$$;
create trigger restate_bill before update of amount, due_date on public.pos_expenses
  for each row execute function private.restate_bill();

create table public.pos_expense_payments (
  id uuid primary key default gen_random_uuid(),
  expense_id uuid not null references public.pos_expenses (id) on delete cascade,
  profile_id uuid not null default auth.uid(),
  user_id uuid not null default auth.uid(),
  amount numeric not null,
  payment_method text,
  notes text,
  payment_date timestamptz not null default now(),
  created_at timestamptz not null default now(),
  -- How much its author saw as paid before it.
  paid_before numeric
);
call private.open_to_owners(
  'pos_expense_payments', 'profile_id = (select auth.uid()) and user_id = (select auth.uid())'
);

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

-- Two people who enter one payment of a bill would count it twice, and no screen can take a payment back. Nor must a
-- bill that was corrected downwards meanwhile be paid as it was. By its name, this runs before "pay_bill".
create function private.check_paid_before() returns trigger language plpgsql as $$
declare
  bill public.pos_expenses;
begin
  -- Locked, as `pay_bill` does next. A payment that is sent again finds itself among what was paid.
  select * into bill from public.pos_expenses where id = new.expense_id for no key update;
  if exists (select from public.pos_expense_payments where id = new.id) then
    return new;
  elsif bill.paid_amount <> new.paid_before then
    raise exception 'Somebody else has recorded a payment of this bill meanwhile. Check what remains to be paid.'
      using errcode = 'check_violation';
  elsif new.amount > round(bill.amount - bill.paid_amount, 2) then
    raise exception 'The amount of this bill was changed meanwhile. Check what remains to be paid.'
      using errcode = 'check_violation';
  end if;
  return new;
end
$$;
create trigger check_paid_before before insert on public.pos_expense_payments
  for each row when (new.paid_before is not null) execute function private.check_paid_before();

-- The schedule runs it without a session, for every account.
create function public.update_overdue_expenses() returns void
language sql set search_path = public, pg_temp as $$
  update pos_expenses bill set status = 'overdue'
  where status in ('outstanding', 'partial') and (auth.uid() is null or user_id = auth.uid())
    and due_date < private.business_day(
      now(), (select report_timezone from pos_locations where id = bill.location_id), null
    )
$$;

-- Every hour, because midnight comes at another time at each location.
do $$
begin
  if exists (select from pg_available_extensions where name = 'pg_cron') then
    begin
      create extension if not exists pg_cron;
    exception when others then
      raise warning 'Bills will not turn overdue by themselves, pg_cron cannot be used here: %', sqlerrm;
    end;
  end if;
  if to_regnamespace('cron') is not null then
    perform cron.schedule('update-overdue-expenses', '5 * * * *', 'select public.update_overdue_expenses()');
  end if;
end
$$;

grant execute on function public.update_overdue_expenses to authenticated;
