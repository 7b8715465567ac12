-- Only the registers of a location show its tickets: those of a deleted one would be on no screen, and never paid.
create function private.keep_open_tickets() returns trigger language plpgsql as $$
begin
  if exists (
    select from public.saved_orders
    where user_id = old.user_id and location_id = old.id and status in ('active', 'scheduled')
  ) then
    raise exception 'This location has open tickets. Close or move them first.';
  end if;
  return new;
end
$$;
create trigger keep_open_tickets before update of is_active on public.pos_locations
  for each row when (old.is_active and not new.is_active) execute function private.keep_open_tickets();

-- Its new online orders go to the others.
create function private.release_orders() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.menu_order_inquiries set location_id = null
  where business_owner_id = old.user_id and status = 'NEW' and (location_id = old.id or old.id = any (sold_at));
  return null;
end
$$;
create trigger release_orders after update of is_active on public.pos_locations
  for each row when (old.is_active and not new.is_active) execute function private.release_orders();
