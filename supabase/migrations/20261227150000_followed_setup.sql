-- What the owner changes at one register holds at those that are open, too.
do $$
declare
  name text;
begin
  foreach name in array array[
    'pos_taxes', 'pos_tax_items', 'pos_modifier_groups', 'pos_modifier_options', 'pos_item_modifier_groups',
    'team_members', 'job_roles', 'pos_tables', 'pos_locations'
  ] loop
    -- A delete event carries the whole old row here, so that it passes a feed's filter.
    execute format('alter table public.%I replica identity full', name);
    if exists (select from pg_publication where pubname = 'supabase_realtime') then
      execute format('alter publication supabase_realtime add table public.%I', name);
    end if;
  end loop;
end
$$;
