-- What a running register must hear from the others at once: that its operator's rights have changed, or that its
-- location was deleted.
alter table public.team_members replica identity full;
alter table public.pos_locations replica identity full;

do $$
begin
  if exists (select from pg_publication where pubname = 'supabase_realtime') then
    alter publication supabase_realtime add table public.team_members, public.pos_locations;
  end if;
end
$$;
