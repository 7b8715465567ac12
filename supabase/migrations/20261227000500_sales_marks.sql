-- What a register asks before it reads sales again: for each day of UTC, how many sales there are, how many rows with
-- their lines and parts, and a sum over the versions of those rows. Every change of a row gives it another version,
-- whatever the row says of its time, and a transaction that ends late is seen when it has ended.
create function public.get_sales_marks(
  p_user_id uuid,
  p_start timestamptz,
  p_end timestamptz,
  p_location_id uuid default null,
  p_member_id uuid default null
) returns jsonb language sql stable set search_path = public, pg_temp as $$
  select coalesce(jsonb_object_agg(day, jsonb_build_array(sales, entries, versions)), '{}')
  from (
    select
      floor(extract(epoch from created_at) / 86400)::integer as day,
      count(*) as sales,
      sum(1 + lines.entries + parts.entries) as entries,
      sum(hashtext(concat(sale.id, ' ', sale.xmin)) + lines.versions + parts.versions) as versions
    from payments sale
    cross join lateral (
      select count(*) as entries, coalesce(sum(hashtext(concat(id, ' ', xmin))), 0) as versions
      from payment_items where payment_id = sale.id
    ) lines
    cross join lateral (
      select count(*) as entries, coalesce(sum(hashtext(concat(id, ' ', xmin))), 0) as versions
      from payment_parts where payment_id = sale.id
    ) parts
    where user_id = private.caller(p_user_id) and created_at >= p_start and created_at < p_end
      and (p_location_id is null or location_id = p_location_id)
      and (p_member_id is null or team_member_id = p_member_id)
    group by 1
  ) days
$$;

grant execute on function public.get_sales_marks to authenticated;
