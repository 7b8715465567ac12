-- A delete event carries the whole old row here, so that it passes a feed's filter.
alter table public.pos_items replica identity full;
alter table public.pos_categories replica identity full;
alter table public.pos_departments replica identity full;
alter table public.pos_discounts replica identity full;
alter table public.saved_orders replica identity full;
alter table public.saved_order_items replica identity full;
alter table public.location_ticket_action_policies replica identity full;
alter table public.payments replica identity full;
alter table public.pos_recipes replica identity full;
alter table public.pos_storage_items replica identity full;
alter table public.user_notifications replica identity full;

do $$
begin
  if exists (select from pg_publication where pubname = 'supabase_realtime') then
    alter publication supabase_realtime add table
      public.pos_items, public.pos_categories, public.pos_departments, public.pos_discounts, public.pos_variations,
      public.clock_sessions, public.shift_logs, public.clock_event_sync_receipts,
      public.saved_orders, public.saved_order_items, public.location_ticket_action_policies,
      public.menu_order_inquiries, public.payments, public.payment_items, public.payment_parts,
      public.pos_recipes, public.pos_storage_items, public.pos_recipe_components,
      public.user_notifications, public.app_broadcast_notifications;
  end if;
end
$$;
