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
