-- Kitchens look for what was paid lately each time that a ticket changes.
create index on public.saved_orders (user_id, location_id, completed_at);
