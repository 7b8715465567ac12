-- Over a slow line one answer per movement takes minutes, in which the other registers sell what is gone. One that is
-- refused is answered with its error and holds up none of the others.
create function public.record_inventory_movements(p_movements jsonb) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  entry jsonb;
  movement record;
  answers jsonb := '[]';
begin
  -- Registers that send at the same moment book the same variations in the same order: neither waits for the other.
  for entry in
    select value from jsonb_array_elements(p_movements) with ordinality
    order by value ->> 'p_variation_id', ordinality
  loop
    begin
      select * into movement from jsonb_to_record(entry) as (
        p_variation_id uuid, p_movement_type text, p_quantity_delta numeric, p_client_movement_id uuid,
        p_location_id uuid, p_reference_type text, p_reference_id text, p_actor_type text,
        p_actor_team_member_id uuid, p_allow_negative boolean, p_occurred_at timestamptz, p_happened_at timestamptz,
        p_counted integer
      );
      answers := answers || (
        public.record_inventory_movement(
          movement.p_variation_id, movement.p_movement_type, movement.p_quantity_delta,
          movement.p_client_movement_id, movement.p_location_id, movement.p_reference_type, movement.p_reference_id,
          movement.p_actor_type, movement.p_actor_team_member_id, movement.p_allow_negative, movement.p_occurred_at,
          movement.p_happened_at, movement.p_counted
        ) || jsonb_build_object('id', entry -> 'p_client_movement_id')
      );
    exception when others then
      answers := answers || jsonb_build_object(
        'id', entry -> 'p_client_movement_id', 'code', sqlstate, 'message', sqlerrm
      );
    end;
  end loop;
  return answers;
end
$$;
grant execute on function public.record_inventory_movements to authenticated;
