-- Whoever pays a bill has seen its amount, too: one that was corrected downwards meanwhile must not be paid as it was.
create or replace function private.check_paid_before() returns trigger language plpgsql as $$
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
