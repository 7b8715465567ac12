-- A member of a location signs in there alone. When it is deleted, its members may work at all the others: nobody could
-- open a register any more.

create function private.release_staff() returns trigger language plpgsql as $$
begin
  update public.team_members set location_id = null where location_id = old.id;
  return null;
end
$$;
create trigger release_staff after update of is_active on public.pos_locations
  for each row when (old.is_active and not new.is_active) execute function private.release_staff();
create trigger release_staff_of_removed after delete on public.pos_locations
  for each row execute function private.release_staff();

-- A register that has not heard of it yet hires for the deleted location. Locked, so that a deletion at the same moment
-- waits for the new member, or the member for the deletion.
create function private.find_workplace() returns trigger language plpgsql as $$
declare
  is_open boolean;
begin
  select is_active into is_open from public.pos_locations where id = new.location_id for share;
  if not is_open then
    new.location_id := null;
  end if;
  return new;
end
$$;
create trigger find_workplace before insert or update of location_id on public.team_members
  for each row when (new.location_id is not null) execute function private.find_workplace();

update public.team_members member set location_id = null
from public.pos_locations place
where place.id = member.location_id and not place.is_active;
