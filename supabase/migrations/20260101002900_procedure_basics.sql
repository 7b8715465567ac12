-- What the procedures share: who calls, and how rows are read that arrive as JSON.

-- The signed-in account. Procedures that are told an account pass it on: only the caller's own is taken.
create function private.caller(claimed uuid default auth.uid()) returns uuid language plpgsql stable as $$
begin
  if auth.uid() is null then
    raise exception 'Authentication required' using errcode = 'insufficient_privilege';
  end if;
  if claimed is distinct from auth.uid() then
    raise exception 'This account is not the one signed in' using errcode = 'insufficient_privilege';
  end if;
  return claimed;
end
$$;

-- A list or object may come as JSON text. Text that is no JSON counts as nothing.
create function private.unwrap(value jsonb) returns jsonb language plpgsql immutable as $$
begin
  return case when jsonb_typeof(value) = 'string' then (value #>> '{}')::jsonb else value end;
exception when data_exception then
  return null;
end
$$;

-- The row "stored" with the columns that were sent. Empty text and an id that is no uuid count as null, and a null
-- leaves a column alone that must have a value.
create function private.read_row(stored anyelement, sent jsonb) returns anyelement language sql stable as $$
  select jsonb_populate_record(stored, coalesce(jsonb_object_agg(attname, given), '{}'))
  from (
    select attname, attnotnull, coalesce(
      case
        when jsonb_typeof(value) <> 'string' then value
        when value = '""' then null
        when atttypid = 'jsonb'::regtype then private.unwrap(value)
        when atttypid = 'uuid'::regtype and value #>> '{}' !~* '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$' then null
        else value
      end,
      'null'
    ) as given
    from jsonb_each(private.unwrap(sent))
    join pg_attribute on attname = key and attnum > 0
    where attrelid = (select typrelid from pg_type where oid = pg_typeof(stored))
  ) columns
  where not (attnotnull and given = 'null')
$$;
