-- What a receipt says of a line besides its prices: a reprint says it too.
alter table public.payment_items add column notes text, add column discount_id uuid;
