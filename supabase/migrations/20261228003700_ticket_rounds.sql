-- What registers have ordered on tickets, and changed of it, change by change. A register that prints for the others
-- reads on from where it was: nobody has to work out from the tickets what is new on them.
create table public.ticket_rounds (
  -- In the order in which they can be read: the changes of one business take turns.
  id bigint generated always as identity primary key,
  user_id uuid not null default auth.uid(),
  -- Of a sale, its "client_txn_id".
  change_id uuid not null,
  ticket_id uuid not null,
  location_id uuid,
  is_first boolean not null,
  -- Those that were added, changed or taken off, each with what it was "before".
  lines jsonb not null,
  created_at timestamptz not null default now(),
  unique (user_id, change_id)
);
create index on public.ticket_rounds (location_id, id);
create index on public.ticket_rounds (user_id, created_at);
call private.open_to_owners('ticket_rounds');

create function private.note_round(change_id uuid, ticket jsonb, loaded jsonb, sent jsonb) returns void
language sql as $$
  delete from public.ticket_rounds where user_id = private.caller() and created_at < now() - interval '7 days';
  insert into public.ticket_rounds (change_id, ticket_id, location_id, is_first, lines)
  select coalesce(change_id, gen_random_uuid()), (ticket ->> 'id')::uuid, (ticket ->> 'location_id')::uuid,
    bool_and(before is null),
    jsonb_agg(coalesce(after, before || '{"quantity": 0}') || jsonb_build_object(
      'before', before, 'item_name', item.name, 'variation_name', variation.name, 'department_id', item.department_id,
      'department_name', department.name
    ) order by position)
  from jsonb_array_elements(private.unwrap(loaded)) before
  full join jsonb_array_elements(private.unwrap(sent)) with ordinality given (after, position)
    on before ->> 'id' = after ->> 'id'
  cross join private.read_row(null::public.saved_order_items, coalesce(after, before)) line
  left join public.pos_items item on item.id = line.item_id
  left join public.pos_variations variation on variation.id = line.variation_id
  left join public.pos_departments department on department.id = item.department_id
  where (before -> 'quantity', before -> 'note', before -> 'modifiers')
    is distinct from (after -> 'quantity', after -> 'note', after -> 'modifiers')
  having count(*) > 0
  on conflict do nothing
$$;

alter function public.save_ticket_with_items(jsonb, jsonb, jsonb, uuid, uuid[], boolean) set schema private;
create function public.save_ticket_with_items(
  p_ticket jsonb,
  p_items jsonb default '[]',
  p_loaded jsonb default '[]',
  p_change_id uuid default null,
  p_earlier_ids uuid[] default '{}',
  p_is_late boolean default false
) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  is_new boolean := not exists (select from saved_orders where id = (private.read_row(null::saved_orders, p_ticket)).id);
  answer jsonb := private.save_ticket_with_items(p_ticket, p_items, p_loaded, p_change_id, p_earlier_ids, p_is_late);
begin
  perform private.note_round(
    p_change_id, coalesce(answer -> 'moved_to', answer) -> 'ticket', case when is_new then '[]' else p_loaded end, p_items
  );
  return answer;
end
$$;

alter function public.close_ticket(jsonb, jsonb, jsonb, uuid, uuid, uuid[]) set schema private;
create function public.close_ticket(
  p_ticket jsonb,
  p_items jsonb default null,
  p_loaded jsonb default null,
  p_payment_id uuid default null,
  p_change_id uuid default null,
  p_earlier_ids uuid[] default '{}'
) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  is_open boolean := exists (select from saved_orders where id::text = p_ticket ->> 'id' and not private.is_closed(status));
  answer jsonb := private.close_ticket(p_ticket, p_items, p_loaded, p_payment_id, p_change_id, p_earlier_ids);
begin
  if p_payment_id is not null then
    perform private.note_round(p_payment_id, answer -> 'ticket', p_loaded, p_items);
  elsif is_open and answer #>> '{ticket,status}' = 'voided' then
    -- Nobody eats that any more.
    perform private.note_round(p_change_id, answer -> 'ticket', answer -> 'items', '[]');
  end if;
  return answer;
end
$$;

grant execute on function private.save_ticket_with_items, private.close_ticket to authenticated;
grant execute on function public.save_ticket_with_items, public.close_ticket to authenticated;
