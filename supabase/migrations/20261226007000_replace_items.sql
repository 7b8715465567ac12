-- An import that replaces the catalog stores its items switched off. They take the place of the old ones in one step:
-- no till ever has both, or none.
create function public.replace_items(p_old_ids uuid[], p_new_ids uuid[]) returns void
language plpgsql set search_path = public, pg_temp as $$
begin
  perform private.caller();
  update pos_items set is_active = true, updated_at = now() where id = any(p_new_ids);
  if not found then
    raise exception 'The new items are not there' using errcode = 'no_data_found';
  end if;
  update pos_items set is_active = false, updated_at = now() where id = any(p_old_ids);
end
$$;

grant execute on function public.replace_items to authenticated;
