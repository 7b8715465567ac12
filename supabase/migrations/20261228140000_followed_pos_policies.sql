-- When registers lock themselves is set at one of them, and holds at those that are open, too.
do $$
begin
  if exists (select from pg_publication where pubname = 'supabase_realtime') then
    alter publication supabase_realtime add table public.location_pos_policies;
  end if;
end
$$;
