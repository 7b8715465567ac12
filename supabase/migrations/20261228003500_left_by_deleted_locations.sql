-- A register that was away may open tickets at a location that is deleted by now. They go to one whose registers show
-- them: where they were last, or else the default one.
create function private.place_open_ticket() returns trigger language plpgsql as $$
declare
  is_there boolean;
begin
  -- Locked, so that a deletion at the same moment either waits and finds the ticket, or is seen here.
  select is_active into is_there from public.pos_locations where id = new.location_id for share;
  if not is_there then
    new.location_id := coalesce((
      select id from public.pos_locations
      where user_id = new.user_id and is_active
      order by id is not distinct from old.location_id desc, is_default desc, created_at
      limit 1
    ), new.location_id);
  end if;
  return new;
end
$$;
create trigger place_open_ticket before insert or update of location_id on public.saved_orders
  for each row when (new.status in ('active', 'scheduled')) execute function private.place_open_ticket();

update public.saved_orders set location_id = location_id
where status in ('active', 'scheduled') and location_id in (select id from public.pos_locations where not is_active);

-- The orders that wait at a deleted location go to the others, also those that somebody has taken into their own hands.
create or replace function private.release_orders() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.menu_order_inquiries set location_id = null
  where business_owner_id = old.user_id and status in ('NEW', 'ACKNOWLEDGED')
    and (location_id = old.id or old.id = any (sold_at));
  return null;
end
$$;
