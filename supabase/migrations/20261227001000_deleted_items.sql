-- An item that was never sold is deleted for good. A register that was offline, or had it in the cart, may sell it all the
-- same: the first line that names it brings it back, switched off, so that sales and tickets keep its name.
create table private.deleted_items (
  id uuid primary key,
  user_id uuid not null references auth.users (id) on delete cascade,
  item jsonb not null
);

-- Both are definers, because the table is closed to clients.
create function private.keep_deleted_item() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  insert into private.deleted_items
  select old.id, id, to_jsonb(old) from auth.users where id = old.user_id -- The whole account may be going.
  on conflict (id) do update set user_id = excluded.user_id, item = excluded.item;
  return old;
end
$$;
create index on private.deleted_items (user_id);
create trigger keep_deleted_item before delete on public.pos_items
  for each row execute function private.keep_deleted_item();

-- No line is refused for want of its item.
create function private.bring_back_item() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  insert into pos_items
  select kept.*
  from private.deleted_items deleted,
    jsonb_populate_record(null::pos_items, deleted.item || jsonb_build_object(
      'is_active', false,
      'updated_at', now(),
      -- They may have been deleted since.
      'category_id', (select id from pos_categories where id = (deleted.item ->> 'category_id')::uuid),
      'department_id', (select id from pos_departments where id = (deleted.item ->> 'department_id')::uuid)
    )) kept
  where deleted.id = new.item_id and deleted.user_id = auth.uid()
  on conflict do nothing;
  return new;
exception when others then
  raise warning 'Item % stays deleted: %', new.item_id, sqlerrm;
  return new;
end
$$;
-- By their names, these run before "drop_missing_refs".
create trigger bring_back_item before insert on public.payment_items
  for each row when (new.item_id is not null) execute function private.bring_back_item();
create trigger bring_back_item before insert on public.saved_order_items
  for each row when (new.item_id is not null) execute function private.bring_back_item();
