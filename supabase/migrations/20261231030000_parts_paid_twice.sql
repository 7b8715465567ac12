create or replace function public.close_ticket(
  p_ticket jsonb,
  p_items jsonb default null,
  p_loaded jsonb default null,
  p_payment_id uuid default null,
  p_change_id uuid default null,
  p_earlier_ids uuid[] default '{}'
) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.lock_tickets();
  stored saved_orders;
  closed saved_orders;
  sent saved_orders;
  is_paid boolean := p_payment_id is not null;
  is_second boolean := false;
  is_surplus boolean := false;
  answer jsonb;
  earlier uuid;
begin
  -- As in "save_ticket_with_items".
  foreach earlier in array p_earlier_ids loop
    if not private.note_change(owner, earlier) then
      select coalesce(lines, p_loaded) into p_loaded from ticket_changes where user_id = owner and id = earlier;
    end if;
  end loop;
  select * into stored from saved_orders
  where id = (private.read_row(null::saved_orders, p_ticket)).id and user_id = owner for update;
  if not found then
    raise exception 'Ticket not found' using errcode = 'no_data_found';
  end if;
  closed := stored;
  sent := private.read_row(stored, p_ticket);
  -- It may have closed the ticket that goes on from this one.
  if not private.note_change(owner, p_change_id) or p_payment_id = any (stored.paid_again_by)
    or exists (select from saved_orders where paid_by = p_payment_id and user_id = owner)
  then
    is_surplus := p_payment_id = any (stored.paid_again_by);
  elsif not is_paid and private.is_closed(stored.status) and stored.merged_into is null
    -- Where a late split found nothing left, nobody has voided what came on the ticket after it.
    and stored.void_reason_code is distinct from 'merged'
  then
    if stored.status = 'completed' and sent.status <> 'completed' then
      perform private.refuse_closed(stored.status, sent.status);
    end if;
  else
    -- Without "paid_by" it was completed without a payment, or by a register that does not tell which.
    is_second := is_paid and stored.status = 'completed'
      and (stored.paid_by is not null or coalesce(stored.notes, '') ~ 'Completed with payment ID');
    -- Equal dishes on another ticket of the same table are another guest's.
    is_surplus := is_second and exists (
      select from saved_order_items line join private.read_lines(p_items, stored) paid using (id)
      where line.saved_order_id = stored.id
    );
    if is_second and not is_surplus then
      -- It may be for what was ordered after the first one, which is on a ticket of its own by now.
      select ticket.* into closed from unnest(private.open_family(stored.id)) with ordinality family (id, position)
      join saved_orders ticket using (id)
      where exists (
        select from saved_order_items line, private.read_lines(p_items, stored) paid
        where line.saved_order_id = ticket.id
          and private.kinship(line, paid) > 0
      )
      order by continues = stored.id desc nulls last, position limit 1;
      is_surplus := not found;
    end if;
    if not is_surplus and closed.status <> 'completed' and p_items is not null then
      begin
        if not private.close_lines(closed, coalesce(p_loaded, p_items), p_items, is_paid, needs_all => is_second) then
          raise exception 'Paid already' using errcode = 'PT409';
        end if;
      exception when sqlstate 'PT409' then
        is_surplus := true;
      end;
    end if;
    if is_surplus then
      update saved_orders set paid_again_by = paid_again_by || p_payment_id, updated_at = now() where id = stored.id;
      perform private.count_as_paid_twice(owner, p_payment_id);
      -- What only this payment was for is given back too, and has yet to be paid.
      if p_loaded is not null then
        perform private.order_late(private.find_live_ticket(stored.id), p_loaded, p_items);
      end if;
    else
      if is_second then
        sent := private.read_row(closed, p_ticket - 'id' - 'notes');
      end if;
      if not p_ticket ? 'total_amount' then
        sent.total_amount := greatest(0, private.lines_total(closed.id) - sent.discount_amount);
      end if;
      if sent.status = 'completed' then
        sent.voided_at := null;
        sent.voided_by := null;
        sent.void_reason_code := null;
        sent.void_reason_note := null;
      end if;
      sent.merged_into := null;
      sent.paid_by := p_payment_id;
      sent.created_at := closed.created_at;
      sent.updated_at := now();
      perform private.store_ticket(closed, sent);
    end if;
  end if;

  answer := private.ticket_bundle(stored.id) || jsonb_build_object('paid_twice', is_surplus);
  select answer || jsonb_build_object('moved_to', private.ticket_bundle(id)) into answer from saved_orders
  where continues = stored.id and not private.is_closed(status) order by created_at limit 1;
  return coalesce(answer, private.ticket_bundle(stored.id) || jsonb_build_object('paid_twice', is_surplus));
end
$$;
