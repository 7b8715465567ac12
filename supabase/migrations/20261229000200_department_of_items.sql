-- An item is made by its own department, else by that of its category. Deleted departments make nothing. The slip of an
-- online order tells whether it is paid.
--
-- Never refuses the change itself: the guests' order counts more than its slip, of which the log then tells.
create or replace function private.note_round(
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
      'web_order', (
        select to_jsonb(placed) || jsonb_build_object('payments', (
          select coalesce(jsonb_agg(to_jsonb(payment) order by payment.created_at), '[]')
          from public.menu_order_payments payment where inquiry_id = placed.id
        ))
        from public.menu_order_inquiries placed where id = web_order
      )
    ),
    changes.lines
  from public.tickets_with_team_info ticket
  cross join (
    select jsonb_agg(jsonb_build_object(
      'id', line.id, 'item_id', line.item_id, 'variation_id', line.variation_id, 'note', line.note,
      'modifiers', line.modifiers, 'status', line.status, 'quantity', case when now is null then 0 else line.quantity end,
      'item_name', item.name, 'variation_name', variation.name, 'department_id', department.id,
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
    left join public.pos_categories category on category.id = item.category_id
    left join public.pos_departments own on own.id = item.department_id and own.is_active
    left join public.pos_departments department
      on department.id = coalesce(own.id, category.department_id) and department.is_active
    where now is null or (known.quantity, coalesce(known.note, ''), known.modifiers)
      is distinct from (line.quantity, coalesce(line.note, ''), line.modifiers)
  ) changes
  where ticket.id = changed_ticket and changes.lines is not null
  on conflict do nothing;
exception when others then
  raise warning 'The kitchen does not hear of change % of ticket %: %', change, changed_ticket, sqlerrm;
end
$$;
