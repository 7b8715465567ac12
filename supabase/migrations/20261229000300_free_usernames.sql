-- Whether no profile has this username, the caller's own included. Definer, because other profiles are not readable.
create function public.is_username_free(p_username text) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select not exists (select from profiles where username = p_username)
$$;
grant execute on function public.is_username_free to authenticated;
