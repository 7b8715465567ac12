-- Without these, deleting a row reads the tables that refer to it through, with the rows of all shops.
create index on public.team_members (job_role_id);
create index on public.pos_shifts (location_id);
create index on public.shift_logs (shift_id);
create index on public.shift_assignments (shift_id);
create index on public.pos_recipe_components (storage_item_id);
create index on public.loyalty_tiers (program_id);
create index on public.customer_loyalty_wallets (current_tier_id);
create index on public.pos_tables (floor_id);
create index on public.saved_orders (completed_by);
create index on public.ticket_assignments (assigned_from);
create index on public.ticket_assignments (assigned_to);
create index on public.ticket_assignments (assigned_by);

-- The movements of one sale: a payment that fails gives its stock back.
create index on public.inventory_movements (reference_id);

-- Screens read these by their owner.
create index on public.customer_groups (user_id);
create index on public.kds_push_tokens (user_id);
create index on public.loyalty_programs (user_id);
create index on public.pos_item_modifier_groups (user_id);
create index on public.pos_recipe_stock_movements (user_id, created_at desc);
create index on public.pos_storage_items (user_id);
create index on public.pos_tax_items (user_id);
create index on public.pos_variation_recipes (user_id);
create index on public.receipts (user_id, created_at desc);
