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
  select * into payment from payments where id = p_payment_id and user_id = owner;
  if payment.customer_id is null then
    raise exception 'Payment not found' using errcode = 'no_data_found';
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

-- Changes an ingredient's stock by a difference, once per movement.
create function public.adjust_recipe_stock(
  p_movement_id uuid,
  p_recipe_id uuid,
  p_movement_type text,
  p_quantity numeric,
  p_notes text default null
) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller();
  stock numeric;
  is_applied boolean;
begin
  select current_stock into stock from pos_recipes where id = p_recipe_id and user_id = owner for no key update;
  if not found then
    raise exception 'Ingredient not found' using errcode = 'no_data_found';
  end if;
  insert into pos_recipe_stock_movements (id, recipe_id, movement_type, quantity, notes, user_id)
  values (p_movement_id, p_recipe_id, p_movement_type, p_quantity, p_notes, owner)
  on conflict do nothing;
  is_applied := found;
  if is_applied then
    update pos_recipes set current_stock = current_stock + p_quantity where id = p_recipe_id
    returning current_stock into stock;
  end if;
  return jsonb_build_object('applied', is_applied, 'current_stock', stock);
end
$$;

-- The schedule runs it without a session, for every account.
create function public.update_overdue_expenses() returns void
language sql set search_path = public, pg_temp as $$
  update pos_expenses bill set status = 'overdue'
  where status in ('outstanding', 'partial') and (auth.uid() is null or user_id = auth.uid())
    and due_date < private.business_day(
      now(), (select report_timezone from pos_locations where id = bill.location_id), null
    )
$$;

create function public.get_pos_server_time() returns timestamptz
language sql stable set search_path = public, pg_temp as 'select now()';

create function public.check_user_exists(email_input text) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select exists (select from auth.users where lower(email) = lower(trim(email_input)))
$$;
create function public.check_user_exists_simple(email_input text) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select check_user_exists(email_input)
$$;

grant execute on function
  public.accrue_loyalty_points, public.adjust_recipe_stock, public.update_overdue_expenses,
  public.get_pos_server_time, public.check_user_exists, public.check_user_exists_simple
to authenticated;
grant execute on function public.check_user_exists, public.check_user_exists_simple to anon;
