-- An order becomes a sale by itself, so only the storefront's server may leave one.
create table public.menu_order_inquiries (
  id uuid primary key default gen_random_uuid(),
  business_owner_id uuid not null,
  location_id uuid,
  menu_slug text,
  customer_name text,
  customer_email text,
  customer_phone text,
  customer_notes text,
  delivery_address text,
  delivery_notes text,
  source_host text,
  source_path text,
  order_type text not null default 'pickup',
  line_items jsonb not null default '[]',
  subtotal_amount numeric not null default 0,
  total_amount numeric not null default 0,
  currency_code text,
  status text not null default 'NEW',
  acknowledged_at timestamptz,
  fulfilled_at timestamptz,
  cancelled_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  -- An order of the web storefront that names no location belongs to those that sell what was ordered. Empty: to all.
  sold_at uuid[] not null default '{}'
);
create index on public.menu_order_inquiries (business_owner_id, created_at desc);
call private.open_to_owners('menu_order_inquiries', 'business_owner_id = (select auth.uid())');
revoke insert, delete on public.menu_order_inquiries from authenticated;

create function private.find_sellers() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  -- The storefront may not have heard of a deletion yet.
  if exists (select from public.pos_locations where id = new.location_id and not is_active) then
    new.location_id := null;
  end if;
  new.sold_at := array(
    select distinct place.id
    from jsonb_path_query(new.line_items, '$[*].itemId') ordered (id)
    join public.pos_items item on item.id::text = lower(ordered.id #>> '{}')
    join public.pos_locations place on place.id = item.location_id and place.is_active
    where new.location_id is null and item.user_id = new.business_owner_id
    order by place.id
  );
  return new;
end
$$;
create trigger find_sellers before insert or update of line_items, location_id on public.menu_order_inquiries
  for each row execute function private.find_sellers();

-- The new orders of a deleted location go to the others.
create function private.release_orders() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.menu_order_inquiries set location_id = null
  where business_owner_id = old.user_id and status = 'NEW' and (location_id = old.id or old.id = any (sold_at));
  return null;
end
$$;
create trigger release_orders after update of is_active on public.pos_locations
  for each row when (old.is_active and not new.is_active) execute function private.release_orders();

create table public.menu_order_payments (
  id uuid primary key default gen_random_uuid(),
  inquiry_id uuid not null references public.menu_order_inquiries (id) on delete cascade,
  payment_method text,
  status text,
  reference text,
  provider text,
  amount numeric not null default 0,
  paid_at timestamptz,
  created_at timestamptz not null default now()
);
call private.open_to_owners(
  'menu_order_payments', 'exists (select from public.menu_order_inquiries parent where parent.id = inquiry_id)'
);
revoke insert, update, delete on public.menu_order_payments from authenticated;

-- Definer, because the tickets of others are not readable.
create function private.is_taken_elsewhere(ticket_id uuid, owner uuid) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select exists (select from saved_orders where id = ticket_id and user_id <> owner)
$$;

-- The payment and the ticket of an online order, both or neither. Of several registers that send them, the first
-- writes. The payment's "client_txn_id" is the order's id, and so is the ticket's, unless another account has taken
-- that: a guest knows the id of their order.
create function public.save_online_sale(p_payment jsonb, p_ticket jsonb, p_lines jsonb) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  -- At once, not when the ticket is saved: the sale's customer is locked by then.
  owner uuid := private.lock_tickets();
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

grant execute on function public.save_online_sale to authenticated;
