-- The payment and the ticket of an online order, both or neither. Of several registers that send them, the first
-- writes. The ticket's id and the payment's "client_txn_id" are the order's id.
create function public.save_online_sale(p_payment jsonb, p_ticket jsonb, p_lines jsonb) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller();
  order_id uuid := (p_ticket ->> 'id')::uuid;
  order_status text;
  payment jsonb;
  is_created boolean := false;
begin
  select status into order_status from menu_order_inquiries
  where id = order_id and business_owner_id = owner for update;
  if not found then
    raise exception 'Online order not found' using errcode = 'no_data_found';
  elsif order_status = 'CANCELLED' then
    raise exception 'Online order was cancelled.';
  end if;

  select to_jsonb(earlier) into payment from payments earlier
  where user_id = owner and (client_txn_id = order_id or reference = p_payment ->> 'reference')
  order by client_txn_id is not distinct from order_id desc
  limit 1;
  if not found then
    payment := sync_offline_payment(p_payment, p_lines) -> 'payment';
    is_created := true;
  end if;

  if not exists (select from saved_orders where id = order_id and user_id = owner) then
    perform save_ticket_with_items(
      p_ticket || jsonb_build_object(
        'notes', concat_ws(E'\n', p_ticket ->> 'notes', 'Completed with payment ID: ' || (payment ->> 'id'))
      ),
      p_lines
    );
  end if;

  return jsonb_build_object('paymentId', payment -> 'id', 'reference', payment -> 'reference', 'created', is_created);
end
$$;

grant execute on function public.save_online_sale to authenticated;
