-- There may be as many links as items. A register reads them again only when this sum over them is not that of its own
-- copies (src/services/domain/shared/item-links.ts). Ids are random: their first digits do for a hash, which a slow
-- device would take a second for. Of a link that changes in its place, the sum changes too.
create function public.sum_item_links(p_table text, p_location_id uuid default null) returns bigint
language sql stable set search_path = public, pg_temp as $$
  select coalesce(sum(
    ('x' || left(id::text, 7))::bit(28)::bigint
    * (('x' || left(item_id::text, 5))::bit(20)::bigint + ('x' || left(other_id::text, 5))::bit(20)::bigint + sort_order)
    % 2147483647
  ), 0)::bigint
  from (
    select id, item_id, tax_id as other_id, 0 as sort_order from pos_tax_items
    where p_table = 'pos_tax_items' and user_id = private.caller()
      and (p_location_id is null or location_id = p_location_id)
    union all
    select id, item_id, group_id, sort_order from pos_item_modifier_groups
    where p_table = 'pos_item_modifier_groups' and user_id = private.caller()
  ) links
$$;

grant execute on function public.sum_item_links to authenticated;
