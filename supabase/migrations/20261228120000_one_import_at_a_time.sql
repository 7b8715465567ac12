-- Two imports that know nothing of each other would each leave their items at the location. So the one that begins takes
-- the place of the one before it, and then reads what that has stored; the earlier one is refused from then on.
create table private.item_imports (
  location_id uuid primary key references public.pos_locations (id) on delete cascade,
  run uuid not null unique
);

create function public.begin_item_import(p_location_id uuid, p_run uuid) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if not exists (select from pos_locations where id = p_location_id and user_id = private.caller()) then
    raise exception 'Location not found' using errcode = 'no_data_found';
  end if;
  insert into private.item_imports (location_id, run) values (p_location_id, p_run)
  on conflict (location_id) do update set run = excluded.run;
end
$$;

-- Whoever begins now waits until the rows of this one are stored. Older registers send no run.
create function private.go_on_with_import(current_run uuid) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform from private.item_imports where run = current_run for share;
  if current_run is not null and not found then
    raise exception 'An import has begun on another register. Wait for it to end, then try again.'
      using errcode = 'object_in_use';
  end if;
end
$$;

drop function public.add_items(jsonb, jsonb);
create function public.add_items(p_items jsonb, p_variations jsonb, p_run uuid default null) returns void
language plpgsql set search_path = public, pg_temp as $$
begin
  perform private.caller();
  perform private.go_on_with_import(p_run);
  perform private.put_rows('pos_items', p_items);
  perform private.put_rows('pos_variations', p_variations);
end
$$;

drop function public.replace_items(uuid[], uuid[]);
create function public.replace_items(p_old_ids uuid[], p_new_ids uuid[], p_run uuid default null) returns void
language plpgsql set search_path = public, pg_temp as $$
begin
  perform private.caller();
  perform private.go_on_with_import(p_run);
  update pos_items set is_active = true, updated_at = now() where id = any(p_new_ids);
  if not found then
    raise exception 'The new items are not there' using errcode = 'no_data_found';
  end if;
  update pos_items set is_active = false, updated_at = now() where id = any(p_old_ids);
end
$$;

grant execute on function public.begin_item_import, public.add_items, public.replace_items to authenticated;
