-- For each table that a register keeps a list of, a sum over the caller's rows that is another as soon as one of them has
-- been written, added or deleted. A register reads a list again only when its sum is not that of the last time
-- (src/services/domain/shared/list-sums.ts). A row's time would not do: a device sends an edit long after it was made.
create function public.sum_lists() returns jsonb
language sql stable set search_path = public, pg_temp as $$
  with written (list, row) as (
    select 'profiles', id || ' ' || xmin from profiles where id = private.caller()
    union all select 'team_members', id || ' ' || xmin from team_members where business_owner_id = private.caller()
    union all select 'job_roles', id || ' ' || xmin from job_roles where business_owner_id = private.caller()
    union all select 'pos_taxes', id || ' ' || xmin from pos_taxes where user_id = private.caller()
    union all select 'pos_modifier_groups', id || ' ' || xmin from pos_modifier_groups where user_id = private.caller()
    union all select 'pos_modifier_options', id || ' ' || xmin from pos_modifier_options where user_id = private.caller()
  )
  select coalesce(jsonb_object_agg(list, total), '{}')
  from (select list, sum(hashtext(row)::bigint) as total from written group by list) sums
$$;

grant execute on function public.sum_lists to authenticated;
