-- What a register has kept while it was out of reach, in one request: over a slow line each answer takes seconds, and the
-- kitchen waits. A save that is refused leaves the others as they are. Answers them in their order.
create function public.save_tickets_with_items(p_saves jsonb) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  save jsonb;
  answers jsonb := '[]';
begin
  for save in select value from jsonb_array_elements(private.unwrap(p_saves)) loop
    begin
      answers := answers || jsonb_build_array(save_ticket_with_items(
        save -> 'ticket', save -> 'items', save -> 'loaded', (save ->> 'change_id')::uuid, p_is_late => true
      ));
    exception when others then
      answers := answers || jsonb_build_array(
        jsonb_build_object('error', jsonb_build_object('code', sqlstate, 'message', sqlerrm))
      );
    end;
  end loop;
  return answers;
end
$$;
grant execute on function public.save_tickets_with_items to authenticated;
