-- The same index as "saved_orders_paid_by_idx".
drop index public.saved_orders_paid_by_idx1;
