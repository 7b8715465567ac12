-- When a connection breaks before the answer, browsers and Android send the request again by themselves. What has been
-- done by then is answered as done.
alter function public.merge_tickets(uuid, uuid, uuid, uuid, jsonb) rename to merge_lines;
alter function public.merge_lines(uuid, uuid, uuid, uuid, jsonb) set schema private;
create function public.merge_tickets(
  p_target_id uuid, p_source_id uuid, p_voided_by uuid default null, p_change_id uuid default null,
  p_joined jsonb default '[]'
) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  owner uuid := private.lock_tickets();
begin
  if p_change_id is null and exists (
    select from saved_orders
    where id = p_source_id and merged_into = p_target_id and status = 'voided' and user_id = owner
  ) then
    return jsonb_build_object(
      'target', private.ticket_bundle(p_target_id), 'source', private.ticket_bundle(p_source_id)
    );
  end if;
  return private.merge_lines(p_target_id, p_source_id, p_voided_by, p_change_id, p_joined);
end
$$;
grant execute on function public.merge_tickets to authenticated;

create or replace function public.split_ticket(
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
  new_id uuid := coalesce(p_new_ticket_id, gen_random_uuid());
  rest numeric;
begin
  if not exists (select from ticket_links where ticket_id = p_ticket_id and linked_id = new_id) then
    perform private.split_lines(p_ticket_id, p_moves, p_new_ticket_name, p_created_by, new_id, p_change_id);
    -- The part of the discount that is more than what stays goes along.
    select discount_amount - private.lines_total(id) into rest from saved_orders
    where id = p_ticket_id and user_id = owner and not private.is_closed(status);
    if rest > 0 then
      update saved_orders set discount_amount = discount_amount - rest where id = p_ticket_id;
      update saved_orders set discount_amount = rest where id = new_id;
      perform private.recount_ticket(new_id);
    end if;
  end if;
  return jsonb_build_object(
    'source', private.ticket_bundle(p_ticket_id), 'new_ticket', private.ticket_bundle(new_id)
  );
end
$$;

-- With them the planner reads all lines that a shop has ever sold for the report of a week.
drop statistics public.payments_received;
