-- An order of the web storefront that names no location belongs to those that sell what was ordered. Empty: to all.
alter table public.menu_order_inquiries add column sold_at uuid[] not null default '{}';

create function private.find_sellers() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  -- The storefront may not have heard of a deletion yet.
  if exists (select from public.pos_locations where id = new.location_id and not is_active) then
    new.location_id := null;
  end if;
  new.sold_at := array(
    select distinct place.id
    from jsonb_path_query(new.line_items, '$[*].itemId') ordered (id)
    join public.pos_items item on item.id::text = lower(ordered.id #>> '{}')
    join public.pos_locations place on place.id = item.location_id and place.is_active
    where new.location_id is null and item.user_id = new.business_owner_id
    order by place.id
  );
  return new;
end
$$;
create trigger find_sellers before insert or update of line_items, location_id on public.menu_order_inquiries
  for each row execute function private.find_sellers();

update public.menu_order_inquiries set line_items = line_items
where location_id is null and status in ('NEW', 'ACKNOWLEDGED');

-- A notice is read where it was received: another location has its own.
alter table public.user_notifications add column location_id uuid;
