-- Everything that migrations make, a line each.
with ours as (
  select oid as namespace from pg_namespace
  where nspname !~ '^pg_' and nspname not in ('information_schema', 'supabase_migrations')
), relation as (
  select c.* from pg_class c join ours on relnamespace = namespace
), routine as (
  select p.* from pg_proc p join ours on pronamespace = namespace where prokind in ('f', 'p')
)
select line from (
  select format('relation %s %s rules=%s identity=%s %s %s %s', oid::regclass, relkind, relrowsecurity, relreplident,
    reloptions, (select array_agg(a::text order by a::text) from unnest(relacl) a),
    case relkind when 'v' then pg_get_viewdef(oid) end)
  from relation
  union all
  select format('column %s %s %s %s null=%s default=%s identity=%s generated=%s %s', attrelid::regclass,
    row_number() over (partition by attrelid order by attnum), attname, format_type(atttypid, atttypmod),
    not attnotnull, pg_get_expr(adbin, adrelid), attidentity, attgenerated, attacl)
  from pg_attribute join relation on relation.oid = attrelid
  left join pg_attrdef on adrelid = attrelid and adnum = attnum
  where relkind in ('r', 'v') and attnum > 0 and not attisdropped
  union all
  select format('constraint %s %s %s valid=%s', conrelid::regclass, conname, pg_get_constraintdef(oid), convalidated)
  from pg_constraint where connamespace in (select namespace from ours)
  union all
  select pg_get_indexdef(indexrelid) from pg_index join relation on relation.oid = indrelid
  union all
  select format('%s enabled=%s', pg_get_triggerdef(pg_trigger.oid), tgenabled)
  from pg_trigger join relation on relation.oid = tgrelid where not tgisinternal
  union all
  select format('policy %s', to_jsonb(policy)) from pg_policies policy
  union all
  select format('routine %s %s', pg_get_functiondef(oid),
    (select array_agg(a::text order by a::text) from unnest(proacl) a))
  from routine
  union all
  select format('sequence %s', to_jsonb(pg_sequences) - 'last_value') from pg_sequences
  union all
  select format('published %s', to_jsonb(published)) from pg_publication_tables published
  union all
  select format('by default %s %s %s %s', defaclrole::regrole, defaclnamespace::regnamespace, defaclobjtype,
    (select array_agg(a::text order by a::text) from unnest(defaclacl) a))
  from pg_default_acl
) described (line)
order by line
