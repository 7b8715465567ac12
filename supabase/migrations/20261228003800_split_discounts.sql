-- Ten thousand less a discount of five: with six of the ten split off, only four are left to take it from. The rest of
-- it goes along, so that guests who pay apart owe no more than together.
alter function public.split_ticket(uuid, jsonb, text, uuid, uuid, uuid) rename to split_lines;
alter function public.split_lines(uuid, jsonb, text, uuid, uuid, uuid) set schema private;
create function public.split_ticket(
  p_ticket_id uuid,
  p_moves jsonb,
  p_new_ticket_name text default null,
  p_created_by uuid default null,
  p_new_ticket_id uuid default null,
  p_change_id uuid default null
) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.lock_tickets();
  is_repeated boolean := exists (select from saved_orders where id = p_new_ticket_id);
  answer jsonb := private.split_lines(
    p_ticket_id, p_moves, p_new_ticket_name, p_created_by, p_new_ticket_id, p_change_id
  );
  new_id uuid := answer #>> '{new_ticket,ticket,id}';
  rest numeric;
begin
  select discount_amount - private.lines_total(id) into rest from saved_orders
  where id = p_ticket_id and user_id = owner and not private.is_closed(status) and not is_repeated;
  if rest > 0 then
    update saved_orders set discount_amount = discount_amount - rest where id = p_ticket_id;
    update saved_orders set discount_amount = rest where id = new_id;
    perform private.recount_ticket(new_id);
    return jsonb_build_object(
      'source', private.ticket_bundle(p_ticket_id), 'new_ticket', private.ticket_bundle(new_id)
    );
  end if;
  return answer;
end
$$;

grant execute on function public.split_ticket to authenticated;
