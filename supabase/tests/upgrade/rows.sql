-- Two shops in the oldest database that projects may have: rows in every table, the first of each kind
-- with nothing but what it must have. Names repeat, as they do in shops.
insert into auth.users (email) values ('ada@example.com'), ('ben@example.com');
insert into public.app_broadcast_notifications (title) values ('New version');

do $$
declare
  owner uuid;
  location uuid;
  member uuid;
  shift uuid;
  session uuid;
  category uuid;
  item uuid;
  variation uuid;
  tax uuid;
  modifier_group uuid;
  recipe uuid;
  storage_item uuid;
  customer uuid;
  customer_group uuid;
  program uuid;
  promotion uuid;
  tier uuid;
  wallet uuid;
  sale bigint;
  transaction uuid;
  invoice uuid;
  floor uuid;
  place uuid;
  ticket uuid;
  inquiry uuid;
  vendor uuid;
  bill uuid;
  time timestamptz := '2026-01-05T08:00:00Z';
begin
  for owner in select id from auth.users order by email loop
    perform set_config('request.jwt.claims', jsonb_build_object('sub', owner)::text, true);

    insert into public.pos_locations (name) values ('Main');
    insert into public.pos_locations (name, is_default, report_day_cutoff, report_timezone, country)
    values ('Main', true, '04:00', 'Africa/Nairobi', 'KE') returning id into location;
    insert into public.location_pos_policies (location_id) values (location);
    insert into public.location_ticket_action_policies (location_id) values (location);

    member := public.ensure_owner_team_member(owner, '4444');
    insert into public.team_members (preferred_name, pin_code, location_id) values ('Cy', '1111', location);
    insert into public.pos_shifts (name) values ('Morning') returning id into shift;
    insert into public.shift_assignments (team_member_id, shift_id) values (member, shift);
    insert into public.team_member_sales (team_member_id) values (member);
    insert into public.clock_sessions (clock_in_time) values (time);
    insert into public.clock_sessions (clock_in_time, team_member_id, location_id)
    values (time, member, location) returning id into session;
    insert into public.shift_logs (clock_in_time) values (time);
    insert into public.shift_logs (clock_in_time, team_member_id, shift_id, clock_session_id, location_id)
    values (time, member, shift, session, location);
    update public.clock_sessions set clock_out_time = time + interval '8 hours', total_hours = 8, is_active = false
    where id = session;
    insert into public.clock_event_sync_receipts (event_id) values (gen_random_uuid());

    insert into public.pos_departments (name, location_id) values ('Bar', null), ('Bar', location);
    insert into public.pos_categories (name) values ('Drinks') returning id into category;
    insert into public.pos_categories (name, parent_id, location_id) values ('Drinks', category, location)
    returning id into category;
    insert into public.pos_units (name, abbreviation) values ('Cup', 'cup');
    insert into public.pos_items (name) values ('Tea');
    insert into public.pos_items (name, category_id, location_id, barcode, price)
    values ('Tea', category, location, '2000000010113', 50) returning id into item;
    insert into public.pos_variations (item_id) values (item);
    insert into public.pos_variations (item_id, location_id, price, cost_price, stock_quantity, barcode, expiry_date)
    values (item, location, 50, 20.5, 10, '2000000010113', '2026-06') returning id into variation;
    insert into public.pos_discounts (name, type) values ('Regulars', 'percentage');
    insert into public.pos_taxes (name) values ('VAT') returning id into tax;
    insert into public.pos_tax_items (tax_id, item_id) values (tax, item);
    insert into public.pos_modifier_groups (name) values ('Milk') returning id into modifier_group;
    insert into public.pos_modifier_options (group_id, name) values (modifier_group, 'Oat'), (modifier_group, 'Oat');
    insert into public.pos_item_modifier_groups (item_id, group_id) values (item, modifier_group);
    insert into public.pos_recipes (name) values ('Syrup') returning id into recipe;
    insert into public.pos_recipe_stock_movements (recipe_id, movement_type, quantity) values (recipe, 'purchase', 1);
    insert into public.pos_variation_recipes (variation_id, recipe_id) values (variation, recipe);
    insert into public.pos_product_recipes (item_id, recipe_id) values (item, recipe);
    insert into public.pos_storage_items default values returning id into storage_item;
    insert into public.pos_recipe_components (recipe_id) values (recipe);
    insert into public.pos_recipe_components (recipe_id, storage_item_id) values (recipe, storage_item);

    insert into public.customers (first_name) values ('Di');
    insert into public.customers (first_name, phone_number, location_id) values ('Di', '+254722915038', location)
    returning id into customer;
    insert into public.customer_groups (name) values ('Guests') returning id into customer_group;
    insert into public.customer_group_members (customer_id, group_id) values (customer, customer_group);
    insert into public.customer_transactions (customer_id) values (customer);
    insert into public.loyalty_programs default values returning id into program;
    insert into public.loyalty_rules (program_id, rule_type) values (program, 'visit');
    insert into public.loyalty_tiers (program_id, name) values (program, 'Gold') returning id into tier;
    insert into public.loyalty_promotions (program_id, promotion_type) values (program, 'bonus_points')
    returning id into promotion;
    insert into public.loyalty_promotion_locations (promotion_id, location_id) values (promotion, location);
    insert into public.loyalty_promotion_items (promotion_id, item_id) values (promotion, item);
    insert into public.loyalty_promotion_categories (promotion_id, category_id) values (promotion, category);
    insert into public.customer_loyalty_wallets (customer_id, current_tier_id) values (customer, tier)
    returning id into wallet;
    insert into public.loyalty_transactions (wallet_id, transaction_type, points_amount) values (wallet, 'earn', 1);

    insert into public.payments (reference, api_source, amount) values ('REZ-1', 'TERMINAL', 0) returning id into sale;
    insert into public.payment_items (payment_id) values (sale);
    insert into public.payments (
      reference, client_txn_id, api_source, payment_method, payment_status, amount, customer_id, location_id,
      team_member_id, callback
    ) values (
      'REZ-2', gen_random_uuid(), 'SPLIT', 'split', 'completed', 100, customer, location, member,
      'https://shop.example.com/paid?token=0123456789abcdef'
    ) returning id into sale;
    insert into public.payment_items (payment_id, item_id, variation_id, quantity, total_price, location_id)
    values (sale, item, variation, 2, 100, location);
    insert into public.payment_parts (payment_id, part_index, payment_method, amount)
    values (sale, 0, 'cash', 60), (sale, 1, 'M-Pesa', 40);
    insert into public.receipts (payment_id, receipt_type) values (sale, 'standard'), (sale, 'reprint');
    perform public.record_inventory_movement(
      variation, 'sale_deduction', -2, gen_random_uuid(), location, 'sale', 'REZ-2'
    );
    insert into public.payment_provider_settings (user_id, country_code, context, provider)
    values (owner, 'TZ', 'checkout', 'snippe');
    insert into public.payment_callbacks default values;
    insert into public.payment_reconciliations default values;
    insert into public.pos_transactions default values returning id into transaction;
    insert into public.pos_transaction_items (transaction_id) values (transaction);
    insert into public.invoices default values returning id into invoice;
    insert into public.invoice_items (invoice_id) values (invoice);
    insert into public.invoice_payments (invoice_id) values (invoice);

    insert into public.pos_floors (name) values ('Garden') returning id into floor;
    insert into public.pos_tables (name) values ('1');
    insert into public.pos_tables (name, floor_id, location_id) values ('1', floor, location) returning id into place;
    insert into public.saved_orders default values;
    insert into public.saved_orders (
      ticket_name, status, location_id, table_id, customer_id, created_by, completed_by, total_amount, updated_at
    ) values ('Table 1', 'completed', location, place, customer, member, member, 100, time) returning id into ticket;
    insert into public.saved_order_items (saved_order_id, updated_at) values (ticket, time);
    insert into public.saved_order_items (saved_order_id, item_id, variation_id, total_price, location_id, updated_at)
    values (ticket, item, variation, 100, location, time);
    insert into public.ticket_links (ticket_id, linked_id) select ticket, id from public.saved_orders where id <> ticket;
    insert into public.ticket_changes (id) values (gen_random_uuid());
    insert into public.line_trails (line_id, next_id, is_apart) values (gen_random_uuid(), gen_random_uuid(), false);
    insert into public.taken_off_lines (ticket_id, line) values (ticket, '{"quantity": 1}');
    insert into public.ticket_assignments (ticket_id, assigned_to) values (ticket, member);
    insert into public.ticket_action_events (idempotency_key, action) values ('print-1', 'bill_print');
    insert into public.menu_order_inquiries (business_owner_id) values (owner) returning id into inquiry;
    insert into public.menu_order_payments (inquiry_id) values (inquiry);
    insert into public.kds_push_tokens (token) values ('kitchen');

    insert into public.pos_vendors (name) values ('Dairy') returning id into vendor;
    insert into public.pos_expenses (vendor_id, amount) values (vendor, 9);
    insert into public.pos_expenses (vendor_id, amount, due_date, location_id) values (vendor, 9, '2026-01-31', location)
    returning id into bill;
    insert into public.pos_expense_payments (expense_id, amount) values (bill, 4);

    insert into public.pos_devices (device_uid) values ('tablet');
    insert into public.pos_push_tokens (token) values (owner);
    insert into public.user_notifications (event_key) values ('ticket:1');
    insert into public.email_log (user_id, recipient) values (owner, 'ada@example.com');
  end loop;
end
$$;
