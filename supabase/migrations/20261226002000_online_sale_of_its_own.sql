-- Definer, because the tickets of others are not readable.
create function private.is_taken_elsewhere(ticket_id uuid, owner uuid) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select exists (select from saved_orders where id = ticket_id and user_id <> owner)
$$;

-- The payment and the ticket of an online order, both or neither. Of several registers that send them, the first
-- writes. The payment's "client_txn_id" is the order's id, and so is the ticket's, unless another account has taken
-- that: a guest knows the id of their order.
create or replace function public.save_online_sale(p_payment jsonb, p_ticket jsonb, p_lines jsonb) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller();
  order_id uuid := (p_ticket ->> 'id')::uuid;
  -- The storefront's may be the same for many orders: "CASH".
  own_reference text := 'ONL-' || upper(left(replace(order_id::text, '-', ''), 18));
  order_status text;
  payment jsonb;
  is_created boolean := false;
  ticket_id uuid;
begin
  select status into order_status from menu_order_inquiries
  where id = order_id and business_owner_id = owner for update;
  if not found then
    raise exception 'Online order not found' using errcode = 'no_data_found';
  elsif order_status = 'CANCELLED' then
    raise exception 'Online order was cancelled.';
  end if;

  -- One that has the storefront's reference is the order's only if it names the order.
  select to_jsonb(earlier) into payment from payments earlier
  where user_id = owner and (
    client_txn_id = order_id or reference = own_reference
    or (reference = trim(p_payment ->> 'provider_reference') and response_order_id = order_id::text)
  )
  order by client_txn_id is not distinct from order_id desc
  limit 1;
  if not found then
    payment := sync_offline_payment(
      p_payment || jsonb_build_object('reference', own_reference), p_lines
    ) -> 'payment';
    is_created := true;
  end if;

  ticket_id := coalesce((payment #>> '{provider_metadata,ticket_id}')::uuid, order_id);
  if private.is_taken_elsewhere(ticket_id, owner) then
    ticket_id := gen_random_uuid();
    update payments
    set provider_metadata = coalesce(provider_metadata, '{}') || jsonb_build_object('ticket_id', ticket_id)
    where id = (payment ->> 'id')::bigint;
  end if;
  if not exists (select from saved_orders where id = ticket_id and user_id = owner) then
    perform save_ticket_with_items(
      p_ticket || jsonb_build_object(
        'id', ticket_id,
        'ticket_code', 'ONL' || upper(replace(ticket_id::text, '-', '')),
        'notes', concat_ws(E'\n', p_ticket ->> 'notes', 'Completed with payment ID: ' || (payment ->> 'id'))
      ),
      p_lines
    );
  end if;

  return jsonb_build_object(
    'paymentId', payment -> 'id', 'reference', payment -> 'reference', 'created', is_created, 'ticketId', ticket_id
  );
end
$$;
