-- A switch that is left out stays as it is: a register may not know yet what another one has made of it.
create or replace function public.update_location_ticket_action_policy(
  p_location_id uuid,
  p_require_bill_reprint_override boolean default null,
  p_require_ticket_print_override boolean default null,
  p_require_add_items_override boolean default null,
  p_pin text default null
) returns location_ticket_action_policies
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  owner uuid := private.caller();
  policy location_ticket_action_policies;
begin
  if not exists (select from pos_locations where id = p_location_id and user_id = owner) then
    raise exception 'Location not found' using errcode = 'no_data_found';
  end if;
  if private.find_approver(owner, p_pin, p_location_id) is null then
    raise exception 'Invalid owner or manager PIN';
  end if;
  insert into location_ticket_action_policies (location_id, version) values (p_location_id, 0) on conflict do nothing;
  update location_ticket_action_policies stored set
    version = stored.version + 1,
    require_bill_reprint_override = coalesce(p_require_bill_reprint_override, stored.require_bill_reprint_override),
    require_ticket_print_override = coalesce(p_require_ticket_print_override, stored.require_ticket_print_override),
    require_add_items_override = coalesce(p_require_add_items_override, stored.require_add_items_override),
    updated_at = now()
  where location_id = p_location_id
  returning * into policy;
  return policy;
end
$$;
