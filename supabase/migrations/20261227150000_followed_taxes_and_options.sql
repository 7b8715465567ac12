-- A till charges a changed tax, and asks for a new option, from then on and not from its next start.

-- A delete event carries the whole old row here, so that it passes a feed's filter.
alter table public.pos_taxes replica identity full;
alter table public.pos_tax_items replica identity full;
alter table public.pos_modifier_groups replica identity full;
alter table public.pos_modifier_options replica identity full;
alter table public.pos_item_modifier_groups replica identity full;

do $$
begin
  if exists (select from pg_publication where pubname = 'supabase_realtime') then
    alter publication supabase_realtime add table
      public.pos_taxes, public.pos_tax_items,
      public.pos_modifier_groups, public.pos_modifier_options, public.pos_item_modifier_groups;
  end if;
end
$$;
