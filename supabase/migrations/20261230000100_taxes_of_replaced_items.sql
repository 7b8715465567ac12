-- An import that replaces the catalog makes new items. A tax on chosen items goes on with those of the same name.
create or replace function public.replace_items(p_old_ids uuid[], p_new_ids uuid[], p_run uuid default null) returns void
language plpgsql set search_path = public, pg_temp as $$
begin
  perform private.caller();
  perform private.go_on_with_import(p_run);
  update pos_items set is_active = true, updated_at = now() where id = any(p_new_ids);
  if not found then
    raise exception 'The new items are not there' using errcode = 'no_data_found';
  end if;
  update pos_items set is_active = false, updated_at = now() where id = any(p_old_ids);
  insert into pos_tax_items (tax_id, item_id, location_id)
  select distinct taxed.tax_id, fresh.id, fresh.location_id
  from pos_tax_items taxed
  join pos_items old on old.id = taxed.item_id
  join pos_items fresh on lower(trim(fresh.name)) = lower(trim(old.name))
  where old.id = any(p_old_ids) and fresh.id = any(p_new_ids)
    -- The same file brings the same items back, with their taxes.
    and not exists (select from pos_tax_items own where own.tax_id = taxed.tax_id and own.item_id = fresh.id);
end
$$;
