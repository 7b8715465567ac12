-- As before, but what was taken off counts as found, unless an equal dish was paid on another ticket after it: then that is
-- missing. Whoever took a dish off a table while its guests were paying made "Paid Twice" of all their money otherwise.
create or replace function private.take_voided_units(
  family uuid[], voided uuid[], wanted public.saved_order_items, units numeric
) returns numeric language plpgsql as $$
declare
  is_sold boolean := exists (
    select from public.saved_order_items line join public.saved_orders ticket on ticket.id = saved_order_id
    where line.id = wanted.id and saved_order_id = any (family) and ticket.status = 'completed'
  );
  last_paid timestamptz := (
    select max(ticket.updated_at)
    from public.saved_order_items line join public.saved_orders ticket on ticket.id = saved_order_id
    where saved_order_id = any (family) and ticket.status = 'completed' and private.kinship(line, wanted) > 0
  );
  gone record;
  part numeric;
  taken numeric := 0;
begin
  for gone in
    select *, private.kinship(line, wanted) > 1 as is_related
    from (
      select line, null::bigint as taken_off, ticket.updated_at as gone_at
      from public.saved_order_items line join public.saved_orders ticket on ticket.id = saved_order_id
      where saved_order_id = any (voided) and quantity > 0
      union all
      select private.read_row(null::public.saved_order_items, line), id, created_at
      from public.taken_off_lines where ticket_id = any (family)
    ) lines
    where private.kinship(line, wanted) > case when is_sold then 1 else 0 end
    order by is_related desc, gone_at desc, private.kinship(line, wanted) desc, taken_off desc, (line).line_no
  loop
    exit when units <= 0;
    part := least((gone.line).quantity, units);
    units := units - part;
    if gone.taken_off is null then
      taken := taken + private.take_units(array[(gone.line).saved_order_id], gone.line, part, false);
      continue;
    end if;
    if part = (gone.line).quantity then
      delete from public.taken_off_lines where id = gone.taken_off;
    else
      update public.taken_off_lines set line = to_jsonb(private.part_of(gone.line, (gone.line).quantity - part))
      where id = gone.taken_off;
    end if;
    if last_paid is null or gone.gone_at > last_paid then
      taken := taken + part;
    end if;
  end loop;
  return taken;
end
$$;
