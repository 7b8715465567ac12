create table public.loyalty_programs (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid(),
  location_id uuid,
  name text,
  rounding_mode text,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.loyalty_programs (user_id);
call private.open_to_owners('loyalty_programs');

create table public.loyalty_rules (
  id uuid primary key default gen_random_uuid(),
  program_id uuid not null references public.loyalty_programs (id) on delete cascade,
  is_active boolean not null default true,
  priority integer not null default 0,
  rule_type text not null,
  points_value numeric not null default 0,
  spend_amount numeric,
  min_quantity numeric,
  item_id uuid,
  category_id uuid
);
call private.open_to_owners(
  'loyalty_rules', 'exists (select from public.loyalty_programs parent where parent.id = program_id)'
);

create table public.loyalty_tiers (
  id uuid primary key default gen_random_uuid(),
  program_id uuid not null references public.loyalty_programs (id) on delete cascade,
  name text not null
);
call private.open_to_owners(
  'loyalty_tiers', 'exists (select from public.loyalty_programs parent where parent.id = program_id)'
);

create table public.loyalty_promotions (
  id uuid primary key default gen_random_uuid(),
  program_id uuid not null references public.loyalty_programs (id) on delete cascade,
  is_active boolean not null default true,
  promotion_type text not null,
  multiplier_value numeric,
  bonus_points numeric,
  minimum_spend numeric,
  eligibility_type text not null default 'all_items_categories',
  starts_at timestamptz,
  ends_at timestamptz
);
call private.open_to_owners(
  'loyalty_promotions', 'exists (select from public.loyalty_programs parent where parent.id = program_id)'
);

create table public.loyalty_promotion_locations (
  id uuid primary key default gen_random_uuid(),
  promotion_id uuid not null references public.loyalty_promotions (id) on delete cascade,
  location_id uuid not null
);
call private.open_to_owners(
  'loyalty_promotion_locations', 'exists (select from public.loyalty_promotions parent where parent.id = promotion_id)'
);

create table public.loyalty_promotion_items (
  id uuid primary key default gen_random_uuid(),
  promotion_id uuid not null references public.loyalty_promotions (id) on delete cascade,
  item_id uuid not null
);
call private.open_to_owners(
  'loyalty_promotion_items', 'exists (select from public.loyalty_promotions parent where parent.id = promotion_id)'
);

create table public.loyalty_promotion_categories (
  id uuid primary key default gen_random_uuid(),
  promotion_id uuid not null references public.loyalty_promotions (id) on delete cascade,
  category_id uuid not null
);
call private.open_to_owners(
  'loyalty_promotion_categories', 'exists (select from public.loyalty_promotions parent where parent.id = promotion_id)'
);

create table public.customer_loyalty_wallets (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null unique references public.customers (id) on delete cascade,
  program_id uuid,
  location_id uuid,
  user_id uuid not null default auth.uid(),
  points_balance numeric not null default 0,
  lifetime_earned numeric not null default 0,
  lifetime_redeemed numeric not null default 0,
  current_tier_id uuid references public.loyalty_tiers (id) on delete set null,
  last_accrued_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
call private.open_to_owners('customer_loyalty_wallets');

-- "payment_id" has no key: the ledger outlives a deleted payment.
create table public.loyalty_transactions (
  id uuid primary key default gen_random_uuid(),
  wallet_id uuid not null references public.customer_loyalty_wallets (id) on delete cascade,
  customer_id uuid,
  program_id uuid,
  location_id uuid,
  user_id uuid not null default auth.uid(),
  payment_id bigint,
  transaction_type text not null,
  points_amount integer not null,
  balance_after numeric,
  reason text,
  reference_type text,
  reference_id text,
  idempotency_key text unique,
  rule_snapshot jsonb,
  created_at timestamptz not null default now()
);
create index on public.loyalty_transactions (payment_id);
call private.open_to_owners('loyalty_transactions');

-- The points of a sale are booked once under a key made of its id.
create policy own_payment on public.loyalty_transactions as restrictive to authenticated
  using (true) with check (
    idempotency_key is null or idempotency_key not like 'pos-payment:%' or (
      idempotency_key = 'pos-payment:' || payment_id
      and exists (select from public.payments parent where parent.id = payment_id)
    )
  );

-- Books the points that the register worked out for a sale: once.
create function public.accrue_loyalty_points(
  p_payment_id bigint,
  p_program_id uuid,
  p_points integer,
  p_base_points numeric,
  p_bonus_points numeric
) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller();
  key text := 'pos-payment:' || p_payment_id;
  payment payments;
  wallet customer_loyalty_wallets;
  booked uuid;
  is_accrued boolean;
begin
  -- Locked, for its ticket may just be closing with another payment.
  select * into payment from payments where id = p_payment_id and user_id = owner for share;
  if payment.customer_id is null then
    raise exception 'Payment not found' using errcode = 'no_data_found';
  end if;
  if payment.payment_status = 'Paid Twice' then
    return jsonb_build_object('accrued', false, 'transaction_id', null, 'points_balance', null);
  end if;
  insert into customer_loyalty_wallets (customer_id, program_id, location_id, user_id)
  values (payment.customer_id, p_program_id, payment.location_id, owner)
  on conflict do nothing;
  select * into strict wallet from customer_loyalty_wallets
  where customer_id = payment.customer_id and user_id = owner for update;

  select id into booked from loyalty_transactions where idempotency_key = key and user_id = owner;
  is_accrued := not found;
  if is_accrued then
    update customer_loyalty_wallets
    set points_balance = points_balance + p_points, lifetime_earned = lifetime_earned + p_points,
      last_accrued_at = now()
    where id = wallet.id
    returning * into wallet;
    insert into loyalty_transactions (
      wallet_id, customer_id, program_id, location_id, user_id, payment_id, transaction_type, points_amount,
      balance_after, reason, reference_type, reference_id, idempotency_key, rule_snapshot
    ) values (
      wallet.id, payment.customer_id, p_program_id, payment.location_id, owner, payment.id, 'earn', p_points,
      wallet.points_balance, 'POS loyalty accrual', 'payment', payment.id, key,
      jsonb_build_object('basePoints', p_base_points, 'bonusPoints', p_bonus_points)
    )
    returning id into booked;
  end if;
  return jsonb_build_object(
    'accrued', is_accrued, 'transaction_id', booked, 'points_balance', wallet.points_balance
  );
end
$$;

grant execute on function public.accrue_loyalty_points to authenticated;
