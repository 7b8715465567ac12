-- Each register follows the orders of the web storefront all day: from its first read on, only what has changed travels.
-- "updated_at" cannot tell, for the clocks of registers write it.
alter table public.menu_order_inquiries add column changed_in xid8;

create function private.stamp_order() returns trigger language plpgsql as $$
begin
  new.changed_in := pg_current_xact_id();
  return new;
end
$$;
create trigger stamp_order before insert or update on public.menu_order_inquiries
  for each row execute function private.stamp_order();

-- A payment changes what its order shows. Definer, because the storefront's server may have no other right on orders.
create function private.touch_paid_order() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.menu_order_inquiries set changed_in = null where id = new.inquiry_id;
  return null;
end
$$;
create trigger touch_paid_order after insert or update on public.menu_order_payments
  for each row execute function private.touch_paid_order();

-- The newest orders of a location, and those of none, with their payments. With the "next" of an earlier answer: all that
-- has changed since, wherever it is by now. What a transaction under way has changed is told the next time.
create function public.online_orders(p_location_id uuid default null, p_since text default null) returns jsonb
language sql stable set search_path = public, pg_temp as $$
  select jsonb_build_object('next', pg_current_snapshot()::text, 'orders', coalesce(jsonb_agg(entry), '[]'))
  from (
    select to_jsonb(placed) || jsonb_build_object('payments', (
      select coalesce(jsonb_agg(to_jsonb(payment) order by payment.created_at), '[]')
      from menu_order_payments payment where inquiry_id = placed.id
    )) as entry
    from menu_order_inquiries placed
    where business_owner_id = private.caller() and case
      when p_since is not null then not pg_visible_in_snapshot(changed_in, p_since::pg_snapshot)
      else p_location_id is null or location_id is null or location_id = p_location_id
    end
    order by created_at desc
    limit 1000
  ) listed
$$;
grant execute on function public.online_orders to authenticated;

-- As before, but for the reference: a guest who has paid online is found by the code that the storefront has given them.
create or replace function public.save_online_sale(p_payment jsonb, p_ticket jsonb, p_lines jsonb) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  -- At once, not when the ticket is saved: the sale's customer is locked by then.
  owner uuid := private.lock_tickets();
  order_id uuid := (p_ticket ->> 'id')::uuid;
  own_reference text := 'ONL-' || upper(left(replace(order_id::text, '-', ''), 18));
  given_reference text := nullif(trim(p_payment ->> 'provider_reference'), '');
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
    or (reference = given_reference and response_order_id = order_id::text)
  )
  order by client_txn_id is not distinct from order_id desc
  limit 1;
  if not found then
    -- It may be the same for many orders: "CASH".
    if given_reference is null or exists (select from payments where user_id = owner and reference = given_reference) then
      given_reference := own_reference;
    end if;
    payment := sync_offline_payment(
      p_payment || jsonb_build_object('reference', given_reference), p_lines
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
