-- Rights and tables that the owner changes at one register are so at those that are open, too.
alter table public.job_roles replica identity full;
alter table public.pos_tables replica identity full;

do $$
begin
  if exists (select from pg_publication where pubname = 'supabase_realtime') then
    alter publication supabase_realtime add table public.job_roles, public.pos_tables;
  end if;
end
$$;
