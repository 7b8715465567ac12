-- What registers have ordered on tickets, and changed of it, change by change, with all that a kitchen's slip needs. The
-- register that prints for the others hears of each in the change feed: nobody has to work out from the tickets what is
-- new on them.
create table public.ticket_rounds (
  -- Within a business in the order in which they can be read: its changes take turns.
  id bigint generated always as identity primary key,
  -- The one before it at the location, 0 for the first. Whoever has printed that one has missed nothing: the numbers have
  -- gaps, since all businesses share them.
  previous_id bigint not null,
  user_id uuid not null default auth.uid(),
  -- Of a sale, its "client_txn_id".
  change_id uuid not null,
  ticket_id uuid not null references public.saved_orders (id) on delete cascade,
  location_id uuid,
  is_first boolean not null,
  -- Its names, as they were then, and the web order that it was made of.
  ticket jsonb not null,
  -- Those that were added, changed or taken off, each with what it was "before".
  lines jsonb not null,
  created_at timestamptz not null default now(),
  unique (user_id, change_id)
);
create index on public.ticket_rounds (location_id, id);
create index on public.ticket_rounds (ticket_id);
create index on public.ticket_rounds (user_id, created_at);
call private.open_to_owners('ticket_rounds');

do $$
begin
  if exists (select from pg_publication where pubname = 'supabase_realtime') then
    alter publication supabase_realtime add table public.ticket_rounds;
  end if;
end
$$;

-- Never refuses the change itself: the guests' order counts more than its slip, of which the log then tells.
create function private.note_round(
  change uuid, changed_ticket uuid, loaded jsonb, sent jsonb, web_order uuid default null
) returns void
language plpgsql as $$
declare
  owner uuid := private.lock_tickets();
begin
  delete from public.ticket_rounds where user_id = owner and created_at < now() - interval '7 days';
  insert into public.ticket_rounds (previous_id, change_id, ticket_id, location_id, is_first, ticket, lines)
  select
    (select coalesce(max(id), 0) from public.ticket_rounds where location_id = ticket.location_id),
    coalesce(change, gen_random_uuid()), ticket.id, ticket.location_id,
    coalesce(jsonb_array_length(private.unwrap(loaded)), 0) = 0,
    jsonb_build_object(
      'ticket_name', ticket.ticket_name, 'ticket_code', ticket.ticket_code, 'customer_name', ticket.customer_name,
      'created_by_name', ticket.created_by_name, 'created_at', ticket.created_at,
      'web_order', (select to_jsonb(placed) from public.menu_order_inquiries placed where id = web_order)
    ),
    changes.lines
  from public.tickets_with_team_info ticket
  cross join (
    select jsonb_agg(jsonb_build_object(
      'id', line.id, 'item_id', line.item_id, 'variation_id', line.variation_id, 'note', line.note,
      'modifiers', line.modifiers, 'status', line.status, 'quantity', case when now is null then 0 else line.quantity end,
      'item_name', item.name, 'variation_name', variation.name, 'department_id', item.department_id,
      'department_name', department.name,
      'before', case when old is not null then
        jsonb_build_object('quantity', known.quantity, 'note', known.note, 'modifiers', known.modifiers)
      end
    ) order by position) as lines
    from jsonb_array_elements(private.unwrap(loaded)) loaded_line (old)
    full join jsonb_array_elements(private.unwrap(sent)) with ordinality sent_line (now, position)
      on old ->> 'id' = now ->> 'id'
    cross join private.read_row(null::public.saved_order_items, old) known
    cross join private.read_row(null::public.saved_order_items, coalesce(now, old)) line
    left join public.pos_items item on item.id = line.item_id
    left join public.pos_variations variation on variation.id = line.variation_id
    left join public.pos_departments department on department.id = item.department_id
    where now is null or (known.quantity, coalesce(known.note, ''), known.modifiers)
      is distinct from (line.quantity, coalesce(line.note, ''), line.modifiers)
  ) changes
  where ticket.id = changed_ticket and changes.lines is not null
  on conflict do nothing;
exception when others then
  raise warning 'The kitchen does not hear of change % of ticket %: %', change, changed_ticket, sqlerrm;
end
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
  owner uuid := private.lock_tickets();
  saved_id uuid := (private.read_row(null::saved_orders, p_ticket)).id;
  is_new boolean := not exists (select from saved_orders where id = saved_id);
  answer jsonb := private.save_ticket_with_items(p_ticket, p_items, p_loaded, p_change_id, p_earlier_ids, p_is_late);
  -- Of a try whose answer was lost, the kitchen has heard.
  heard jsonb := (
    select lines from ticket_changes where user_id = owner and id = any (p_earlier_ids) and lines is not null
    order by array_position(p_earlier_ids, id) desc limit 1
  );
begin
  -- A web order is printed by the register that takes it, unless that says it has no printer.
  if p_ticket ->> 'ticket_source' is distinct from 'online' or p_ticket -> 'is_unprinted' = 'true' then
    perform private.note_round(
      p_change_id, (coalesce(answer -> 'moved_to', answer) #>> '{ticket,id}')::uuid,
      case when is_new then '[]' else coalesce(heard, p_loaded) end, p_items,
      case when p_ticket -> 'is_unprinted' = 'true' then saved_id end
    );
  end if;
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
  owner uuid := private.lock_tickets();
  closed_id uuid := (private.read_row(null::saved_orders, p_ticket)).id;
  is_open boolean := exists (select from saved_orders where id = closed_id and not private.is_closed(status));
  answer jsonb := private.close_ticket(p_ticket, p_items, p_loaded, p_payment_id, p_change_id, p_earlier_ids);
  heard jsonb := (
    select lines from ticket_changes where user_id = owner and id = any (p_earlier_ids) and lines is not null
    order by array_position(p_earlier_ids, id) desc limit 1
  );
begin
  if p_payment_id is not null then
    perform private.note_round(p_payment_id, closed_id, coalesce(heard, p_loaded, p_items), p_items);
  elsif is_open and answer #>> '{ticket,status}' = 'voided' then
    -- Nobody eats that any more.
    perform private.note_round(p_change_id, closed_id, answer -> 'items', '[]');
  end if;
  return answer;
end
$$;

grant execute on function private.save_ticket_with_items, private.close_ticket to authenticated;
grant execute on function public.save_ticket_with_items, public.close_ticket to authenticated;
