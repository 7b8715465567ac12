/*
 * Reads the relations, foreign keys and functions of the `public` schema from the catalogs of
 * Postgres into maps and lists. Both queries run in one call of asPlatform and return nested parts
 * as JSON, so that one row describes a whole relation or function. The table rows are used twice,
 * for the map of tables and for the relationships between them. The result is a snapshot: a later
 * change of the database shows only after another load.
 */
import type { BackendDatabase } from '../database'
import { type Column, type Relationship, relationshipsOf, type TableRow } from './foreign-keys'

/** Anything that rows are read from: a table, a view, the answer of a procedure. */
export interface Relation {
  name: string
  columns: Map<string, Column>
}

export interface Table extends Relation {
  primaryKey: string[]
}

export interface Procedure {
  name: string
  args: { name: string; type: string; isOptional: boolean }[]
  result: 'void' | 'value' | 'row'
  returnsSet: boolean
  /** The rows that it returns. They have the table's name when they are a table's. */
  rows: Relation
}

export interface Schema {
  tables: Map<string, Table>
  relationships: Relationship[]
  procedures: Procedure[]
}

/**
 * A subquery for the columns of the relation whose oid the given SQL yields, in the table's order.
 * Numbers below 1 are system columns. json_agg of no rows is null, so coalesce turns it into an
 * empty list, as for a function that returns no composite type.
 */
const COLUMNS_OF = (relation: string) => `coalesce((
  select json_agg(json_build_object('name', attname, 'type', format_type(atttypid, atttypmod),
    'default', pg_get_expr(adbin, adrelid)) order by attnum)
  from pg_attribute left join pg_attrdef on adrelid = attrelid and adnum = attnum
  where attrelid = ${relation} and attnum > 0 and not attisdropped), '[]')`

/**
 * Turns an array of column numbers into names. The order of the array is kept, because the columns
 * of a foreign key and of its target belong together by position.
 */
const NAMES_OF = (relation: string, numbers: string) => `(
  select json_agg(attname order by place)
  from unnest(${numbers}) with ordinality as part (number, place)
  join pg_attribute on attrelid = ${relation} and attnum = number)`

/**
 * The kinds are tables, partitioned tables, views and materialized views. `sources` holds the
 * relations that a view's rewrite rule depends on, and `target` is null for a key that points
 * outside `public`.
 */
const TABLES = `
  select relname as name, ${COLUMNS_OF('relation.oid')} as columns,
    coalesce((
      select json_agg(json_build_object('name', conname, 'kind', contype,
        'columns', ${NAMES_OF('conrelid', 'conkey')},
        'target', (select relname from pg_class where oid = confrelid and relnamespace = 'public'::regnamespace),
        'target_columns', ${NAMES_OF('confrelid', 'confkey')}))
      from pg_constraint where conrelid = relation.oid and contype in ('p', 'u', 'f')), '[]') as keys,
    coalesce((
      select json_agg(distinct source.relname)
      from pg_rewrite
      join pg_depend on classid = 'pg_rewrite'::regclass and objid = pg_rewrite.oid
      join pg_class as source on refclassid = 'pg_class'::regclass and refobjid = source.oid
      where ev_class = relation.oid and source.oid <> relation.oid), '[]') as sources
  from pg_class as relation
  where relnamespace = 'public'::regnamespace and relkind in ('r', 'p', 'v', 'm')`

interface ProcedureRow {
  name: string
  args: { name: string; type: string; mode: string }[]
  defaults: number
  returns: string
  returns_set: boolean
  /** The table or composite type that it returns. */
  row_type: string | null
  row_columns: Column[]
}

/**
 * Postgres leaves proallargtypes and proargmodes null when all arguments are plain inputs, hence
 * the fallbacks to proargtypes and to mode 'i'.
 */
const PROCEDURES = `
  select proname as name, pronargdefaults as defaults, format_type(prorettype, null) as returns,
    proretset as returns_set, composite.relname as row_type, ${COLUMNS_OF('composite.oid')} as row_columns,
    coalesce((
      select json_agg(json_build_object('name', coalesce(proargnames[place], ''), 'type', format_type(type, null),
        'mode', coalesce(proargmodes[place], 'i')) order by place)
      from unnest(coalesce(proallargtypes, proargtypes::oid[])) with ordinality as arg (type, place)), '[]') as args
  from pg_proc
  join pg_type as returned on returned.oid = prorettype
  left join pg_class as composite on composite.oid = returned.typrelid
  where pronamespace = 'public'::regnamespace and prokind = 'f' and prorettype <> 'trigger'::regtype`

const byName = (columns: Column[]) => new Map(columns.map((column) => [column.name, column]))

function procedureOf(row: ProcedureRow): Procedure {
  // An in-out argument has mode b and counts as input and as output.
  const inputs = row.args.filter(({ mode }) => 'ibv'.includes(mode))
  const outputs = row.args.filter(({ mode }) => 'obt'.includes(mode))
  // Output arguments decide the columns of the answer. Those of a composite type count only when
  // there are none.
  const columns = outputs.length
    ? outputs.map(({ name, type }) => ({ name, type, default: null }))
    : row.row_columns
  // Postgres allows defaults only for the last inputs. With 3 inputs and 1 default, only index 2
  // is optional.
  return {
    name: row.name,
    args: inputs.map(({ name, type }, index) => ({
      name,
      type,
      isOptional: index >= inputs.length - row.defaults,
    })),
    result: row.returns === 'void' ? 'void' : columns.length ? 'row' : 'value',
    returnsSet: row.returns_set,
    rows: { name: row.row_type ?? row.name, columns: byName(columns) },
  }
}

export async function loadSchema(database: BackendDatabase): Promise<Schema> {
  return database.asPlatform(async (tx) => {
    const tables = (await tx.query<TableRow>(TABLES)).rows
    const procedures = (await tx.query<ProcedureRow>(PROCEDURES)).rows
    return {
      tables: new Map(
        tables.map(({ name, columns, keys }) => {
          // A relation without a primary key, such as a view, gets an empty list.
          const primaryKey = keys.find(({ kind }) => kind === 'p')?.columns ?? []
          return [name, { name, columns: byName(columns), primaryKey }]
        }),
      ),
      relationships: relationshipsOf(tables),
      procedures: procedures.map(procedureOf),
    }
  })
}
