-- Stores new items with their variations, all or none: a till never has an item that cannot be sold. Sent again, they
-- become what is given now. All rows of a list have the same fields.
create function private.put_rows(target text, rows jsonb) returns void language plpgsql as $$
declare
  columns text := (select string_agg(quote_ident(field), ', ') from jsonb_object_keys(rows -> 0) field);
begin
  execute format(
    'insert into public.%1$I (%2$s) select %2$s from jsonb_populate_recordset(null::public.%1$I, $1)
     on conflict (id) do update set (%2$s) = row(%3$s)',
    target, columns,
    (select string_agg('excluded.' || quote_ident(field), ', ') from jsonb_object_keys(rows -> 0) field)
  ) using rows;
end
$$;

create function public.add_items(p_items jsonb, p_variations jsonb) returns void
language plpgsql set search_path = public, pg_temp as $$
begin
  perform private.caller();
  perform private.put_rows('pos_items', p_items);
  perform private.put_rows('pos_variations', p_variations);
end
$$;

grant execute on function public.add_items to authenticated;
