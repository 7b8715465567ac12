-- Two people open one record. Each save writes what its own form has changed, so that both changes stand.

-- The records that forms change. Where no form switches "active" on and off, a row that is off was deleted.
create table private.form_records (
  name text primary key,
  has_switch boolean not null default false
);
insert into private.form_records (name, has_switch) values
  ('profiles', false), ('pos_locations', false), ('job_roles', false), ('team_members', true),
  ('pos_departments', false), ('pos_categories', true), ('pos_units', false), ('pos_items', false),
  ('pos_variations', false), ('pos_discounts', false), ('pos_taxes', false), ('pos_modifier_groups', false),
  ('pos_recipes', false), ('customers', false), ('pos_floors', false), ('pos_tables', false),
  ('pos_vendors', false), ('pos_expenses', false);

-- The lists that belong to them. An entry is known by "entry_key": a link by what it leads to, whatever its own id.
-- Two people may each leave one entry, and together none. Nobody has chosen that: a tax on chosen items would then be
-- charged on nothing.
create table private.form_lists (
  name text primary key,
  record_name text not null references private.form_records (name),
  record_key text not null,
  entry_key text not null,
  can_run_empty boolean not null default true
);
insert into private.form_lists (name, record_name, record_key, entry_key, can_run_empty) values
  ('pos_variations', 'pos_items', 'item_id', 'id', true),
  ('pos_tax_items', 'pos_taxes', 'tax_id', 'item_id', false),
  ('pos_modifier_options', 'pos_modifier_groups', 'group_id', 'id', false),
  ('pos_item_modifier_groups', 'pos_items', 'item_id', 'group_id', true),
  ('pos_variation_recipes', 'pos_variations', 'variation_id', 'recipe_id', true);

grant select on private.form_records, private.form_lists to authenticated;

-- Numbers by their value; no text is as good as an empty one.
create function private.differ(one jsonb, other jsonb) returns boolean language sql immutable as $$
  select case
    when jsonb_typeof(one) = 'number' and jsonb_typeof(other) = 'number' then one <> other
    else coalesce(btrim(one #>> '{}'), '') <> coalesce(btrim(other #>> '{}'), '')
  end
$$;

-- Writes the changed columns alone. "replaced" has the values that somebody else had entered since the row was
-- loaded. Null when the row is gone.
create function private.change_row(
  target text, row_id uuid, changed jsonb, loaded jsonb, has_switch boolean default false
) returns jsonb language plpgsql as $$
declare
  columns text := (select string_agg(quote_ident(field), ', ') from jsonb_object_keys(changed) field);
  present jsonb;
  written jsonb;
  opened jsonb;
begin
  execute format('select to_jsonb(stored) from public.%I stored where id = $1 for no key update', target)
    into present using row_id;
  if present is null or (present ->> 'is_active' = 'false' and not has_switch) then
    return null;
  elsif columns is null then
    return jsonb_build_object('record', present, 'replaced', '[]'::jsonb);
  end if;
  execute format(
    'update public.%1$I stored set (%2$s) = (select %2$s from jsonb_populate_record(null::public.%1$I, $2))
     where id = $1 returning to_jsonb(stored)',
    target, columns
  ) into written using row_id, changed;
  execute format('select to_jsonb(private.read_row(null::public.%I, $1))', target) into opened using loaded;
  return jsonb_build_object(
    'record', written,
    'replaced', (
      select coalesce(
        jsonb_agg(jsonb_build_object('field', field, 'was', present -> field, 'now', written -> field)), '[]'
      )
      from jsonb_object_keys(loaded) field
      where changed ? field and private.differ(present -> field, opened -> field)
        and private.differ(present -> field, written -> field)
    )
  );
end
$$;

-- "p_lists" has, by the name of a list, the entries that were "added", "changed" ({id, changed, loaded}) and "removed"
-- (their ids), and whether the caller has left none ("isEmpty"). The answer has each named list as it is now, and which
-- changed entries are "missing" from it.
create function public.change_record(
  p_table text, p_id uuid, p_changed jsonb, p_loaded jsonb default '{}', p_lists jsonb default '{}'
) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  kind private.form_records;
  list private.form_lists;
  list_name text;
  edits jsonb;
  entry jsonb;
  row_id uuid;
  outcome jsonb;
  answer jsonb;
  rows jsonb;
  lists jsonb := '{}';
  replaced jsonb;
  missing jsonb := '[]';
begin
  perform private.caller();
  select * into kind from private.form_records where name = p_table;
  if not found then
    raise exception 'Records of "%" are not changed this way', p_table using errcode = 'invalid_parameter_value';
  end if;
  -- Locks the record, and so its lists: of two saves, the second one sees the whole first.
  answer := private.change_row(p_table, p_id, p_changed, p_loaded, kind.has_switch);
  if answer is null then
    raise exception 'This was deleted meanwhile. It cannot be changed any more.' using errcode = 'PT410';
  end if;
  replaced := answer -> 'replaced';

  for list_name, edits in select * from jsonb_each(p_lists) loop
    select * into list from private.form_lists where name = list_name and record_name = p_table;
    if not found then
      raise exception '"%" is no list of "%"', list_name, p_table using errcode = 'invalid_parameter_value';
    end if;
    execute format('delete from %I where %I = $1 and %I = any ($2)', list.name, list.record_key, list.entry_key)
      using p_id, array(select jsonb_array_elements_text(edits -> 'removed')::uuid);

    for entry in select jsonb_array_elements(edits -> 'changed') loop
      execute format('select id from %I where %I = $1 and %I = $2', list.name, list.record_key, list.entry_key)
        into row_id using p_id, (entry ->> 'id')::uuid;
      outcome := private.change_row(list.name, row_id, entry -> 'changed', entry -> 'loaded');
      if outcome is null then
        missing := missing || (entry -> 'id');
      else
        replaced := replaced || (
          select coalesce(jsonb_agg(one || jsonb_build_object('of', outcome #> '{record,name}')), '[]')
          from jsonb_array_elements(outcome -> 'replaced') one
        );
      end if;
    end loop;

    -- One that is there already was added by somebody else, or by this very save, whose answer was lost.
    if edits #> '{added,0}' is not null then
      execute format(
        'insert into %1$I (%2$I, %3$s) select $1, %3$s from jsonb_populate_recordset(null::%1$I, $2) added
         where not exists (select from %1$I there where there.%2$I = $1 and there.%4$I = added.%4$I)',
        list.name, list.record_key,
        (select string_agg(quote_ident(field), ', ') from jsonb_object_keys(edits #> '{added,0}') field),
        list.entry_key
      ) using p_id, edits -> 'added';
    end if;

    execute format(
      'select coalesce(jsonb_agg(to_jsonb(there)), ''[]'') from %I there where %I = $1', list.name, list.record_key
    ) into rows using p_id;
    if rows = '[]' and edits ->> 'isEmpty' = 'false' and not list.can_run_empty then
      raise exception 'Somebody else has removed what you have left in the list. Add something to it, and save again.'
        using errcode = 'PT409';
    end if;
    lists := lists || jsonb_build_object(list.name, rows);
  end loop;

  return jsonb_build_object('record', answer -> 'record', 'lists', lists, 'replaced', replaced, 'missing', missing);
end
$$;

grant execute on function public.change_record to authenticated;
