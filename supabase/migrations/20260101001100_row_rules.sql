revoke all on all tables in schema public from anon, authenticated;
revoke all on all sequences in schema public from anon, authenticated;

-- Gives signed-in owners these rights on the rows for which the rule holds, before and after a change.
create procedure pg_temp.allow(rights text, rule text, variadic tables text[]) language plpgsql as $$
declare
  name text;
begin
  foreach name in array tables loop
    execute format('alter table public.%I enable row level security', name);
    execute format('create policy owner on public.%I to authenticated using (%s)', name, rule);
    execute format('grant %s on public.%I to authenticated', rights, name);
  end loop;
end
$$;

call pg_temp.allow('select, insert, update', 'id = (select auth.uid())', 'profiles');

call pg_temp.allow('select, insert, update, delete', 'user_id = (select auth.uid())',
  'pos_locations', 'pos_shifts', 'pos_departments', 'pos_categories', 'pos_items', 'pos_variations',
  'pos_discounts', 'pos_taxes', 'pos_tax_items', 'pos_modifier_groups', 'pos_modifier_options',
  'pos_item_modifier_groups', 'pos_recipes', 'pos_recipe_stock_movements', 'pos_variation_recipes',
  'pos_product_recipes', 'pos_storage_items', 'customers', 'customer_groups', 'customer_transactions',
  'loyalty_programs', 'customer_loyalty_wallets', 'loyalty_transactions', 'payments', 'payment_items',
  'payment_parts', 'receipts', 'payment_callbacks', 'payment_reconciliations', 'pos_transactions', 'invoices',
  'pos_floors', 'pos_tables', 'saved_orders', 'ticket_assignments', 'kds_push_tokens', 'pos_devices',
  'pos_push_tokens', 'user_notifications');

call pg_temp.allow('select, insert, update, delete', 'business_owner_id = (select auth.uid())',
  'job_roles', 'team_members', 'clock_sessions', 'shift_logs', 'shift_assignments', 'team_member_sales');

call pg_temp.allow('select, insert, update, delete',
  'profile_id = (select auth.uid()) and user_id = (select auth.uid())',
  'pos_vendors', 'pos_expenses', 'pos_expense_payments');

-- Rows without an owner of their own: whoever sees the parent. The parent's own rule applies inside "exists".
call pg_temp.allow('select, insert, update, delete',
  'exists (select from public.pos_locations parent where parent.id = location_id)',
  'location_pos_policies');
call pg_temp.allow('select, insert, update, delete',
  'exists (select from public.saved_orders parent where parent.id = saved_order_id)',
  'saved_order_items');
call pg_temp.allow('select, insert, update, delete',
  'exists (select from public.pos_recipes parent where parent.id = recipe_id)',
  'pos_recipe_components');
call pg_temp.allow('select, insert, update, delete',
  'exists (select from public.customers parent where parent.id = customer_id)',
  'customer_group_members');
call pg_temp.allow('select, insert, update, delete',
  'exists (select from public.loyalty_programs parent where parent.id = program_id)',
  'loyalty_rules', 'loyalty_tiers', 'loyalty_promotions');
call pg_temp.allow('select, insert, update, delete',
  'exists (select from public.loyalty_promotions parent where parent.id = promotion_id)',
  'loyalty_promotion_locations', 'loyalty_promotion_items', 'loyalty_promotion_categories');
call pg_temp.allow('select, insert, update, delete',
  'exists (select from public.pos_transactions parent where parent.id = transaction_id)',
  'pos_transaction_items');
call pg_temp.allow('select, insert, update, delete',
  'exists (select from public.invoices parent where parent.id = invoice_id)',
  'invoice_items', 'invoice_payments');

-- Written by procedures, triggers and operators only.
call pg_temp.allow('select', 'user_id = (select auth.uid())',
  'inventory_movements', 'ticket_action_events', 'payment_provider_settings');
call pg_temp.allow('select', 'business_owner_id = (select auth.uid())', 'clock_event_sync_receipts');
call pg_temp.allow('select', 'exists (select from public.pos_locations parent where parent.id = location_id)',
  'location_ticket_action_policies');
call pg_temp.allow('select', 'exists (select from public.menu_order_inquiries parent where parent.id = inquiry_id)',
  'menu_order_payments');
call pg_temp.allow('select', 'true', 'system_units', 'pos_expense_categories');
call pg_temp.allow('select', 'target_user_id is null or target_user_id = (select auth.uid())',
  'app_broadcast_notifications');
alter table public.email_log enable row level security;

call pg_temp.allow('select, insert, update, delete', 'user_id = (select auth.uid())', 'pos_units');
create policy shared on public.pos_units for select to authenticated using (user_id is null);

-- Payment ids are counted up, so anybody can guess one. A line, part or receipt hung on a foreign sale would take
-- the place of that sale's own.
create policy own_payment on public.payment_items as restrictive to authenticated
  using (true) with check (exists (select from public.payments parent where parent.id = payment_id));
create policy own_payment on public.payment_parts as restrictive to authenticated
  using (true) with check (exists (select from public.payments parent where parent.id = payment_id));
create policy own_payment on public.receipts as restrictive to authenticated
  using (true) with check (exists (select from public.payments parent where parent.id = payment_id));

-- The points of a sale are booked once under a key made of its id.
create policy own_payment on public.loyalty_transactions as restrictive to authenticated
  using (true) with check (
    idempotency_key is null or idempotency_key not like 'pos-payment:%' or (
      idempotency_key = 'pos-payment:' || payment_id
      and exists (select from public.payments parent where parent.id = payment_id)
    )
  );

-- An order becomes a sale by itself, so only the storefront's server may leave one.
call pg_temp.allow('select, update', 'business_owner_id = (select auth.uid())', 'menu_order_inquiries');

drop procedure pg_temp.allow;
