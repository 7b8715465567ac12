-- What a register has taken for a ticket whose split payment is not finished: no sale exists yet, and another register
-- would charge the whole ticket.
alter table public.saved_orders add column part_paid numeric;

-- With the new column.
drop view public.tickets_with_team_info;
create view public.tickets_with_team_info with (security_invoker = true) as
select
  ticket.*,
  nullif(trim(concat_ws(' ', customer.first_name, customer.last_name)), '') as customer_name,
  customer.phone_number as customer_phone,
  customer.email as customer_email,
  nullif(trim(concat_ws(' ', creator.preferred_name, creator.last_name)), '') as created_by_name,
  nullif(trim(concat_ws(' ', assignee.preferred_name, assignee.last_name)), '') as assigned_to_name,
  nullif(trim(concat_ws(' ', completer.preferred_name, completer.last_name)), '') as completed_by_name,
  nullif(trim(concat_ws(' ', voider.preferred_name, voider.last_name)), '') as voided_by_name
from public.saved_orders ticket
left join public.customers customer on customer.id = ticket.customer_id
left join public.team_members creator on creator.id = ticket.created_by
left join public.team_members assignee on assignee.id = ticket.assigned_to
left join public.team_members completer on completer.id = ticket.completed_by
left join public.team_members voider on voider.id = ticket.voided_by;
grant select on public.tickets_with_team_info to authenticated;
