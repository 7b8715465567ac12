-- Two people who enter one payment of a bill would count it twice, and no screen can take a payment back. So a payment
-- says how much its author saw as paid before it.
alter table public.pos_expense_payments add column paid_before numeric;

create function private.check_paid_before() returns trigger language plpgsql as $$
begin
  -- Locked, as `pay_bill` does next. A payment that is sent again finds itself among what was paid.
  perform from public.pos_expenses where id = new.expense_id for no key update;
  if exists (select from public.pos_expenses where id = new.expense_id and paid_amount <> new.paid_before)
    and not exists (select from public.pos_expense_payments where id = new.id)
  then
    raise exception 'Somebody else has recorded a payment of this bill meanwhile. Check what remains to be paid.'
      using errcode = 'check_violation';
  end if;
  return new;
end
$$;
-- Triggers fire in the order of their names: this one before `pay_bill`.
create trigger check_paid_before before insert on public.pos_expense_payments
  for each row when (new.paid_before is not null) execute function private.check_paid_before();
