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
