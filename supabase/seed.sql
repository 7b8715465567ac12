-- The demo shop of the local backend: a restaurant in Dar es Salaam. It is never run on a hosted project.
--
-- Sign-in: owner@demo.shop, password demo1234
-- PINs:    1111 Baraka (manager), 2222 Neema (cashier), 3333 Juma (sales associate), 4444 Asha (the owner)
--
-- Runs once on an empty database, in one transaction.

insert into auth.users (id, email, encrypted_password, email_confirmed_at) values (
  '0a5ba000-0000-4000-8000-000000000001',
  'owner@demo.shop',
  'scrypt:5c1601e977480f322a7ed68f7ace1848:db23677420184bfa5e0930bf2ac146683b82da50f672c441dc5d2703e8028a10',
  now()
);

-- From here on the owner is the caller: every row below becomes hers.
select set_config('request.jwt.claims', '{"sub": "0a5ba000-0000-4000-8000-000000000001"}', true);

update public.profiles
set username = 'Asha Mwakalinga', mobile_number = '+255754210336', business_name = 'Asha''s Kitchen',
  business_type = 'Restaurant', location_type = 'Physical location', address_line_1 = '14 Chole Road',
  address_line_2 = 'Masaki', city = 'Dar es Salaam', postal_code = '14111', country_id = 'TZ'
where id = auth.uid();

insert into public.pos_locations (
  name, business_name, nickname, address_line_1, address_line_2, city, postal_code, country, phone, email,
  is_default, report_day_cutoff, report_timezone
) values (
  'Asha''s Kitchen', 'Asha''s Kitchen', 'Masaki', '14 Chole Road', 'Masaki', 'Dar es Salaam', '14111', 'TZ',
  '+255754210336', 'owner@demo.shop', true, '04:00', 'Africa/Dar_es_Salaam'
);

-- Team. The first call makes the built-in roles and the owner's own member.
select public.ensure_owner_team_member(auth.uid(), '4444');

insert into public.team_members (preferred_name, last_name, mobile_number, job_role_id, pin_code)
select preferred_name, last_name, mobile_number, job_roles.id, pin_code
from (values
  ('Baraka', 'Mushi', '+255713448120', 'Manager', '1111'),
  ('Neema', 'Joseph', '+255762905417', 'Cashier', '2222'),
  ('Juma', 'Salum', '+255689331502', 'Sales Associate', '3333')
) staff (preferred_name, last_name, mobile_number, role, pin_code)
join public.job_roles on job_roles.name = staff.role;

-- Catalog
insert into public.pos_units (name, abbreviation, category, precision, location_id)
select system_units.name, abbreviation, category, precision, pos_locations.id
from public.system_units cross join public.pos_locations
where system_units.name in (
  'Per Item', 'Piece', 'Box', 'Pack', 'Kilogram', 'Gram', 'Liter', 'Milliliter', 'Meter', 'Centimeter', 'Hour', 'Service'
);

insert into public.pos_departments (name, description, tile_color, is_default, location_id)
select department.name, department.description, tile_color, department.is_default, pos_locations.id
from (values
  ('Kitchen', 'Everything cooked to order', '#e4572e', true),
  ('Bar', 'Drinks, from the fridge or the counter', '#17708f', false)
) department (name, description, tile_color, is_default)
cross join public.pos_locations;

insert into public.pos_categories (name, tile_color, department_id, location_id)
select category.name, category.tile_color, pos_departments.id, pos_departments.location_id
from (values
  ('Breakfast', '#f3a712', 'Kitchen'),
  ('Main dishes', '#c8553d', 'Kitchen'),
  ('Snacks', '#8f6f3e', 'Kitchen'),
  ('Sides', '#6b8f3e', 'Kitchen'),
  ('Desserts', '#b5446e', 'Kitchen'),
  ('Drinks', '#17708f', 'Bar')
) category (name, tile_color, department)
join public.pos_departments on pos_departments.name = category.department;

insert into public.pos_categories (name, tile_color, parent_id, department_id, location_id)
select category.name, category.tile_color, parent.id, parent.department_id, parent.location_id
from (values
  ('From the grill', '#a63d2f', 'Main dishes'),
  ('Rice dishes', '#d98e32', 'Main dishes'),
  ('Seafood', '#2a7f9e', 'Main dishes'),
  ('Soft drinks', '#d64045', 'Drinks'),
  ('Fresh juice', '#e08a1e', 'Drinks'),
  ('Tea and coffee', '#6f4e37', 'Drinks'),
  ('Beer', '#b8860b', 'Drinks')
) category (name, tile_color, parent)
join public.pos_categories parent on parent.name = category.parent;

-- One row a variation; an item's first one is its default. Without a stock figure it is cooked to order.
create temporary table menu (
  position integer generated always as identity,
  category text, item text, variation text, price numeric, cost_price numeric, stock integer, barcode text
) on commit drop;

insert into menu (category, item, variation, price, cost_price, stock, barcode) values
  ('Breakfast', 'Chapati', 'Regular', 1000, 350, null, null),
  ('Breakfast', 'Maandazi', 'Regular', 500, 150, 60, null),
  ('Breakfast', 'Supu ya mbuzi', 'Small', 5000, 2400, null, null),
  ('Breakfast', 'Supu ya mbuzi', 'Large', 7500, 3600, null, null),
  ('Breakfast', 'Spanish omelette', 'Regular', 5000, 1700, null, null),
  ('Breakfast', 'Uji wa ulezi', 'Regular', 2000, 500, null, null),
  ('From the grill', 'Mishkaki', 'Beef, 3 skewers', 6000, 2800, null, null),
  ('From the grill', 'Mishkaki', 'Chicken, 3 skewers', 7000, 3100, null, null),
  ('From the grill', 'Nyama choma', 'Half kilo', 16000, 8500, null, null),
  ('From the grill', 'Nyama choma', 'One kilo', 30000, 17000, null, null),
  ('From the grill', 'Kuku choma', 'Quarter', 9000, 4200, null, null),
  ('From the grill', 'Kuku choma', 'Half', 16000, 8000, null, null),
  ('From the grill', 'Kuku choma', 'Whole', 30000, 15500, null, null),
  ('From the grill', 'Beef burger', 'Single', 12000, 5200, null, null),
  ('From the grill', 'Beef burger', 'Double', 16000, 8000, null, null),
  ('Rice dishes', 'Pilau ya ng''ombe', 'Regular', 8000, 3300, null, null),
  ('Rice dishes', 'Biryani ya kuku', 'Regular', 10000, 4300, null, null),
  ('Rice dishes', 'Wali maharage', 'Regular', 5000, 1600, null, null),
  ('Rice dishes', 'Wali na kuku', 'Regular', 9000, 3900, null, null),
  ('Seafood', 'Samaki wa kupaka', 'Regular', 18000, 9000, null, null),
  ('Seafood', 'Fried tilapia', 'Medium', 15000, 7500, null, null),
  ('Seafood', 'Fried tilapia', 'Large', 20000, 10500, null, null),
  ('Seafood', 'Prawns in coconut', 'Regular', 24000, 13000, null, null),
  ('Seafood', 'Pweza wa nazi', 'Regular', 17000, 8800, null, null),
  ('Snacks', 'Sambusa', 'Beef', 1500, 550, 40, null),
  ('Snacks', 'Sambusa', 'Vegetable', 1000, 350, 40, null),
  ('Snacks', 'Chipsi mayai', 'Regular', 5000, 1900, null, null),
  ('Snacks', 'Kachori', 'Regular', 1000, 300, 30, null),
  ('Snacks', 'Zanzibar mix', 'Regular', 5000, 1800, null, null),
  ('Sides', 'Ugali', 'Regular', 2000, 500, null, null),
  ('Sides', 'Chips', 'Regular', 4000, 1300, null, null),
  ('Sides', 'Ndizi za kukaanga', 'Regular', 3000, 900, null, null),
  ('Sides', 'Mchicha', 'Regular', 2500, 700, null, null),
  ('Sides', 'Kachumbari', 'Regular', 1500, 400, null, null),
  ('Desserts', 'Fruit salad', 'Regular', 5000, 1900, null, null),
  ('Desserts', 'Kashata', 'Regular', 1000, 350, 25, null),
  ('Desserts', 'Ice cream', 'One scoop', 3000, 1100, null, null),
  ('Desserts', 'Ice cream', 'Two scoops', 5000, 2200, null, null),
  ('Soft drinks', 'Drinking water', '500 ml', 1000, 450, 96, '2000000010113'),
  ('Soft drinks', 'Drinking water', '1.5 l', 2000, 900, 48, '2000000010120'),
  ('Soft drinks', 'Cola', 'Glass bottle', 1500, 800, 72, '2000000010137'),
  ('Soft drinks', 'Cola', 'Can', 2500, 1500, 48, '2000000010144'),
  ('Soft drinks', 'Orange soda', 'Glass bottle', 1500, 800, 48, '2000000010151'),
  ('Soft drinks', 'Ginger beer', 'Glass bottle', 1500, 800, 36, '2000000010168'),
  ('Soft drinks', 'Tonic water', 'Can', 2500, 1500, 24, '2000000010175'),
  ('Fresh juice', 'Mango juice', 'Glass', 4000, 1500, null, null),
  ('Fresh juice', 'Mango juice', 'Jug', 12000, 4500, null, null),
  ('Fresh juice', 'Passion juice', 'Glass', 4000, 1600, null, null),
  ('Fresh juice', 'Passion juice', 'Jug', 12000, 4800, null, null),
  ('Fresh juice', 'Sugarcane juice', 'Glass', 3000, 1000, null, null),
  ('Fresh juice', 'Dafu', 'Regular', 3000, 1200, 20, null),
  ('Tea and coffee', 'Chai ya maziwa', 'Cup', 1500, 500, null, null),
  ('Tea and coffee', 'Chai ya maziwa', 'Pot', 5000, 1700, null, null),
  ('Tea and coffee', 'Black tea', 'Regular', 1000, 200, null, null),
  ('Tea and coffee', 'Kilimanjaro coffee', 'Cup', 3500, 1000, null, null),
  ('Tea and coffee', 'Kilimanjaro coffee', 'Pot', 9000, 2800, null, null),
  ('Beer', 'Lager', '500 ml bottle', 4000, 2400, 120, '2000000010182'),
  ('Beer', 'Light lager', '330 ml bottle', 4000, 2500, 72, '2000000010199'),
  ('Beer', 'Stout', '330 ml bottle', 5000, 3100, 48, '2000000010205');

insert into public.pos_items (
  name, price, category_id, department_id, location_id, unit_id, tile_color, track_stock, stock_quantity
)
select menu.item, (array_agg(menu.price order by position))[1], category.id, category.department_id,
  category.location_id, pos_units.id, category.tile_color, bool_or(stock is not null), coalesce(sum(stock), 0)
from menu
join public.pos_categories category on category.name = menu.category
join public.pos_units on pos_units.name = 'Per Item'
group by menu.item, category.id, pos_units.id;

-- Variations are shown in the order of their creation.
insert into public.pos_variations (
  item_id, location_id, unit_id, name, price, cost_price, cost_mode, track_stock, stock_quantity, barcode, is_default,
  created_at
)
select item.id, item.location_id, item.unit_id, menu.variation, menu.price, menu.cost_price, 'manual_override',
  menu.stock is not null, coalesce(menu.stock, 0), menu.barcode,
  menu.position = min(menu.position) over (partition by item.id), now() + menu.position * interval '1 millisecond'
from menu join public.pos_items item on item.name = menu.item
order by menu.position;

-- Modifiers
insert into public.pos_modifier_groups (name, type, min_selection, max_selection, is_required, sort_order, location_id)
select choice.name, type, min_selection, max_selection, is_required, sort_order, pos_locations.id
from (values
  ('Choose a side', 'modifier', 1, 1, true, 0),
  ('Spice', 'modifier', 0, 1, false, 1),
  ('Extras', 'addon', 0, null::integer, false, 2)
) choice (name, type, min_selection, max_selection, is_required, sort_order)
cross join public.pos_locations;

insert into public.pos_modifier_options (group_id, name, price, is_default, sort_order)
select pos_modifier_groups.id, choice.name, choice.price, choice.is_default, choice.sort_order
from (values
  ('Choose a side', 'Ugali', 0, true, 0),
  ('Choose a side', 'Chips', 1000, false, 1),
  ('Choose a side', 'Rice', 500, false, 2),
  ('Choose a side', 'No side', -1000, false, 3),
  ('Spice', 'Mild', 0, false, 0),
  ('Spice', 'Hot', 0, false, 1),
  ('Spice', 'Extra hot', 0, false, 2),
  ('Extras', 'Fried egg', 1000, false, 0),
  ('Extras', 'Cheese', 1500, false, 1),
  ('Extras', 'Avocado', 1500, false, 2),
  ('Extras', 'Kachumbari', 1000, false, 3)
) choice (group_name, name, price, is_default, sort_order)
join public.pos_modifier_groups on pos_modifier_groups.name = choice.group_name;

insert into public.pos_item_modifier_groups (item_id, group_id, sort_order)
select item.id, pos_modifier_groups.id, pos_modifier_groups.sort_order
from (values
  ('Choose a side', '{Mishkaki,Nyama choma,Kuku choma,Fried tilapia,Samaki wa kupaka}'::text[]),
  ('Spice', '{Mishkaki,Nyama choma,Kuku choma,Chipsi mayai,Biryani ya kuku}'),
  ('Extras', '{Beef burger,Chipsi mayai,Chapati}')
) link (group_name, items)
join public.pos_modifier_groups on pos_modifier_groups.name = link.group_name
join public.pos_items item on item.name = any (link.items);

-- Taxes and discounts
insert into public.pos_taxes (name, rate, apply_to_all, collection_method, location_id)
select tax.name, rate, apply_to_all, collection_method, pos_locations.id
from (values
  ('VAT', 18, true, 'inclusive'),
  ('Tourism levy', 1, false, 'additive')
) tax (name, rate, apply_to_all, collection_method)
cross join public.pos_locations;

insert into public.pos_tax_items (tax_id, item_id, location_id)
select pos_taxes.id, item.id, item.location_id
from public.pos_taxes
join public.pos_items item on item.name in ('Prawns in coconut', 'Samaki wa kupaka', 'Pweza wa nazi')
where pos_taxes.name = 'Tourism levy';

insert into public.pos_discounts (name, type, amount, apply_after_tax, requires_passcode, location_id)
select discount.name, type, amount, apply_after_tax, requires_passcode, pos_locations.id
from (values
  ('Regular guest', 'percentage', 10, false, false),
  ('Lunch offer', 'amount', 2000, false, false),
  ('Staff meal', 'percentage', 50, false, true),
  ('Manager''s discount', 'variable_amount', null, false, true)
) discount (name, type, amount, apply_after_tax, requires_passcode)
cross join public.pos_locations;

-- Tables
insert into public.pos_floors (name, sort_order, is_default, location_id)
select floor.name, sort_order, sort_order = 0, pos_locations.id
from (values ('Dining room', 0), ('Garden', 1)) floor (name, sort_order)
cross join public.pos_locations;

insert into public.pos_tables (floor_id, name, seats, shape, sort_order, location_id)
select floor.id, place.name, seats, shape, place.sort_order, floor.location_id
from (values
  ('Dining room', 'Table 1', 2, 'square', 0),
  ('Dining room', 'Table 2', 4, 'square', 1),
  ('Dining room', 'Table 3', 4, 'round', 2),
  ('Dining room', 'Table 4', 8, 'rectangle', 3),
  ('Garden', 'Garden 1', 4, 'round', 4),
  ('Garden', 'Garden 2', 6, 'rectangle', 5)
) place (floor_name, name, seats, shape, sort_order)
join public.pos_floors floor on floor.name = place.floor_name;

-- Customers
insert into public.customers (first_name, last_name, phone_number, email, company, city, country, birthday, location_id)
select first_name, last_name, guest.phone_number, guest.email, company, 'Dar es Salaam', 'Tanzania', birthday,
  pos_locations.id
from (values
  ('Grace', 'Mollel', '+255784310925', 'grace.mollel@example.com', null, '1988-04-12'),
  ('Hassan', 'Kombo', '+255713820446', null, null, null),
  ('Fatma', 'Said', '+255776540183', 'fatma.said@example.com', null, '1992-11-03'),
  ('Emmanuel', 'Lyimo', '+255754661290', 'e.lyimo@example.com', 'Lyimo Logistics', null),
  ('Rehema', 'Mbwana', '+255689204517', null, null, '1979-07-21'),
  ('David', 'Otieno', '+254722915038', 'david.otieno@example.com', 'Bahari Tours', null),
  ('Zawadi', 'Ngowi', '+255765118734', null, null, null),
  ('Peter', 'Massawe', '+255718402956', 'peter.massawe@example.com', null, '1965-01-30')
) guest (first_name, last_name, phone_number, email, company, birthday)
cross join public.pos_locations;

-- Vendors and bills
insert into public.pos_vendors (name, email, phone, address, location_id)
select vendor.name, vendor.email, vendor.phone, address, pos_locations.id
from (values
  ('Kariakoo Fresh Produce', 'orders@kariakoo.example.com', '+255713550218', 'Stall 42, Kariakoo Market'),
  ('Kivukoni Fishermen''s Cooperative', null, '+255776208341', null),
  ('Msasani Properties', 'rent@msasani.example.com', '+255754907163', '8 Haile Selassie Road'),
  ('Pwani Gas and Kitchen Equipment', 'accounts@pwani.example.com', null, null)
) vendor (name, email, phone, address)
cross join public.pos_locations;

insert into public.pos_expenses (vendor_id, location_id, bill_id, amount, category, expense_type, due_date, created_at)
select vendor.id, vendor.location_id, bill_id, amount, category, expense_type, current_date + due_in_days,
  now() + (due_in_days - 30) * interval '1 day'
from (values
  ('Kariakoo Fresh Produce', 'KFP-1042', 186000, 'inventory', 'opex', -10),
  ('Kariakoo Fresh Produce', 'KFP-1077', 214500, 'inventory', 'opex', 4),
  ('Kivukoni Fishermen''s Cooperative', null, 340000, 'inventory', 'opex', -3),
  ('Msasani Properties', 'MP-0311', 1500000, 'rent', 'opex', 12),
  ('Pwani Gas and Kitchen Equipment', 'PG-5820', 2400000, 'equipment', 'capex', 25)
) bill (vendor_name, bill_id, amount, category, expense_type, due_in_days)
join public.pos_vendors vendor on vendor.name = bill.vendor_name;

insert into public.pos_expense_payments (expense_id, amount, payment_method, notes)
select pos_expenses.id, payment.amount, 'manual', notes
from (values
  ('KFP-1042', 186000, 'Marked as paid'),
  ('PG-5820', 900000, 'Deposit for the new grill')
) payment (bill_id, amount, notes)
join public.pos_expenses using (bill_id);

select public.update_overdue_expenses();

-- Open tickets
create temporary table ordered (
  position integer generated always as identity, ticket text, item text, variation text, quantity integer
) on commit drop;

insert into ordered (ticket, item, variation, quantity) values
  ('Table 2', 'Pilau ya ng''ombe', 'Regular', 2),
  ('Table 2', 'Kachumbari', 'Regular', 1),
  ('Table 2', 'Mango juice', 'Glass', 2),
  ('Garden 1', 'Beef burger', 'Double', 2),
  ('Garden 1', 'Chips', 'Regular', 2),
  ('Garden 1', 'Lager', '500 ml bottle', 4),
  ('Hassan, to take away', 'Sambusa', 'Beef', 6),
  ('Hassan, to take away', 'Chai ya maziwa', 'Cup', 1);

insert into public.saved_orders (ticket_name, table_id, created_by, assigned_to, location_id, created_at)
select ticket.name, pos_tables.id, member.id, member.id, pos_locations.id, now() - age
from (values
  ('Table 2', 'Neema', interval '35 minutes'),
  ('Garden 1', 'Juma', interval '20 minutes'),
  ('Hassan, to take away', 'Neema', interval '5 minutes')
) ticket (name, member, age)
join public.team_members member on member.preferred_name = ticket.member
left join public.pos_tables on pos_tables.name = ticket.name
cross join public.pos_locations;

insert into public.saved_order_items (
  saved_order_id, item_id, variation_id, quantity, price_per_unit, total_price, location_id
)
select ticket.id, item.id, variation.id, quantity, variation.price, quantity * variation.price, ticket.location_id
from ordered
join public.saved_orders ticket on ticket.ticket_name = ordered.ticket
join public.pos_items item on item.name = ordered.item
join public.pos_variations variation on variation.item_id = item.id and variation.name = ordered.variation
order by ordered.position;

update public.saved_orders ticket
set ticket_code = 'ASH' || upper(replace(id::text, '-', '')),
  total_amount = (select sum(total_price) from public.saved_order_items where saved_order_id = ticket.id);

-- An order from the web storefront. The first register to sign in takes it in.
insert into public.menu_order_inquiries (
  business_owner_id, location_id, customer_name, customer_phone, customer_notes, currency_code,
  line_items, subtotal_amount, total_amount
)
select auth.uid(), item.location_id, 'Fatma Said', '+255776540183', 'I will collect it in half an hour.', 'TZS',
  jsonb_agg(jsonb_build_object(
    'itemId', item.id, 'variationId', variation.id, 'name', item.name, 'variationName', variation.name,
    'quantity', quantity, 'unitPrice', variation.price, 'totalPrice', quantity * variation.price
  ) order by item.name),
  sum(quantity * variation.price), sum(quantity * variation.price)
from (values ('Biryani ya kuku', 'Regular', 2), ('Passion juice', 'Glass', 2)) line (item, variation, quantity)
join public.pos_items item on item.name = line.item
join public.pos_variations variation on variation.item_id = item.id and variation.name = line.variation
group by item.location_id;

-- Six weeks of sales, up to this minute. They move no stock: the menu's figures are the count after them. Customers'
-- visits and totals follow from them by themselves.
create temporary table sale on commit drop as
with visit as (
  -- From 08:00 to 22:00, and more of them on Fridays and Saturdays
  select (day + interval '8 hours' + (slot - random() * 0.7) * interval '14 hours' / guests)
    at time zone 'Africa/Dar_es_Salaam' as sold_at
  from generate_series((current_date - 42)::timestamp, current_date::timestamp, interval '1 day') day,
    lateral (select case when extract(isodow from day) in (5, 6) then 22 else 14 end as guests) trade,
    generate_series(1, guests) slot
), moment as (
  select sold_at from visit where sold_at < now() - interval '1 hour'
  -- "Today" has something to show at any hour
  union all
  select now() - minutes * interval '1 minute' from generate_series(2, 50, 12) minutes
)
select row_number() over (order by sold_at) as number, sold_at,
  (array['cash', 'cash', 'cash', 'cash', 'cash', 'Voda Lipa', 'Voda Lipa', 'Tigo Lipa', 'CRDB', 'NMB'])
    [1 + floor(random() * 10)] as method,
  (array['Neema', 'Neema', 'Neema', 'Juma', 'Juma', 'Baraka'])[1 + floor(random() * 6)] as member,
  -- Past the end of the list: a guest whom nobody noted
  (select array_agg(id order by first_name) from public.customers)[1 + floor(random() * 40)] as customer_id,
  1 + floor(random() * 4)::integer as line_count,
  case when random() < 0.08 then 0.1 else 0 end as discount_rate
from moment;

create temporary table sold on commit drop as
with pick as (
  select number, discount_rate, 1 + floor(random() * (select count(*) from menu)) as position
  from sale, generate_series(1, line_count)
)
select number, item.id as item_id, variation.id as variation_id, menu.price, quantity, quantity * menu.price as total,
  round(base * 18 / 118, 2) as vat,
  case when item.id in (select item_id from public.pos_tax_items) then round(base / 100, 2) else 0 end as levy
from (
  select number, discount_rate, position, count(*) + floor(random() * 1.4)::integer as quantity from pick group by 1, 2, 3
) line
join menu using (position)
join public.pos_items item on item.name = menu.item
join public.pos_variations variation on variation.item_id = item.id and variation.name = menu.variation,
  lateral (select quantity * menu.price * (1 - discount_rate) as base) taxed;

insert into public.payments (
  reference, client_txn_id, api_source, payment_method, amount, discount_amount, discount_id, product, callback_status,
  payment_status, customer_id, team_member_id, location_id, created_at, updated_at
)
select 'REZ' || (17000000000000 + number), gen_random_uuid(),
  case when method = 'cash' then 'TERMINAL' when method like '% Lipa' then 'LIPA_NAMBA' else 'CARD_PAYMENT' end,
  method, total * (1 - discount_rate) + levy, total * discount_rate,
  (select id from public.pos_discounts where name = 'Regular guest' and discount_rate > 0), 'Terminal Sale', 'Success',
  'completed', customer_id, team_members.id, pos_locations.id, sold_at, sold_at
from sale
join (select number, sum(total) as total, sum(levy) as levy from sold group by number) sums using (number)
join public.team_members on team_members.preferred_name = sale.member
cross join public.pos_locations
order by number;

insert into public.payment_items (
  payment_id, item_id, variation_id, quantity, price_per_unit, total_price, tax_amount, tax_details, location_id,
  created_at
)
select payments.id, item_id, variation_id, quantity, price, total, vat + levy,
  (
    select jsonb_agg(jsonb_build_object(
      'tax_id', tax.id, 'name', tax.name, 'rate', tax.rate, 'method', collection_method,
      'amount', case collection_method when 'inclusive' then vat else levy end
    ))
    from public.pos_taxes tax where apply_to_all or levy > 0
  ),
  location_id, created_at
from sold join public.payments on reference = 'REZ' || (17000000000000 + number);

-- Loyalty: a point for every 1,000 spent, and twice as many from 50,000 on.
insert into public.loyalty_programs (name) values ('Asha''s Regulars');

insert into public.loyalty_rules (program_id, rule_type, points_value, spend_amount)
select id, 'spend', 1, 1000 from public.loyalty_programs;

insert into public.loyalty_promotions (program_id, promotion_type, multiplier_value, minimum_spend)
select id, 'multiplier_points', 2, 50000 from public.loyalty_programs;

insert into public.loyalty_promotion_locations (promotion_id, location_id)
select promotion.id, place.id from public.loyalty_promotions promotion cross join public.pos_locations place;
