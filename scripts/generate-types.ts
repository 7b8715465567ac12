/**
 * Writes src/types/database.ts from the migrated database, and notes which migrations have landed. With --check it only
 * fails when that file is stale.
 */
import { readFile, writeFile } from 'node:fs/promises'
import path from 'node:path'

import { openDatabase } from '../local-backend/database'
import { noteLanded } from './landed-migrations'

const TARGET = path.join(__dirname, '../src/types/database.ts')

interface Column {
  name: string
  type: string
  isNullable: boolean
  hasDefault: boolean
  /** The database makes the value and refuses one from a client. */
  isGenerated: boolean
}

interface Relationship {
  foreignKeyName: string
  columns: string[]
  isOneToOne: boolean
  referencedRelation: string
  referencedColumns: string[]
}

interface Relation {
  name: string
  isView: boolean
  columns: Column[]
  relationships: Relationship[]
}

interface Procedure {
  name: string
  arguments: { name: string; type: string; default: string | null }[]
  returns: string
  returnsSet: boolean
  /** Columns of "returns table (...)". */
  resultColumns: { name: string; type: string }[]
}

const RELATIONS = `
  select c.relname as name, c.relkind = 'v' as "isView",
    (select json_agg(json_build_object(
        'name', attname, 'type', format_type(atttypid, null), 'isNullable', not attnotnull,
        'hasDefault', atthasdef or attidentity <> '', 'isGenerated', attidentity = 'a' or attgenerated <> ''
      ) order by attnum)
      from pg_attribute where attrelid = c.oid and attnum > 0 and not attisdropped) as columns,
    (select coalesce(json_agg(json_build_object(
        'foreignKeyName', k.conname, 'referencedRelation', k.confrelid::regclass::text,
        'columns', (select json_agg(attname) from pg_attribute where attrelid = k.conrelid and attnum = any(k.conkey)),
        'referencedColumns',
          (select json_agg(attname) from pg_attribute where attrelid = k.confrelid and attnum = any(k.confkey)),
        'isOneToOne', exists (
          select from pg_index where indrelid = k.conrelid and indisunique and indpred is null
            and string_to_array(indkey::text, ' ')::int2[] = k.conkey)
      ) order by k.conname), '[]')
      from pg_constraint k join pg_class target on target.oid = k.confrelid
      where k.conrelid = c.oid and k.contype = 'f' and target.relnamespace = c.relnamespace) as relationships
  from pg_class c
  where c.relnamespace = 'public'::regnamespace and c.relkind in ('r', 'v')
  order by c.relname`

const PROCEDURES = `
  select p.proname as name, format_type(p.prorettype, null) as returns, p.proretset as "returnsSet",
    (select coalesce(json_agg(json_build_object(
        'name', p.proargnames[n], 'type', format_type(kind, null), 'default', pg_get_function_arg_default(p.oid, n::int)
      ) order by n), '[]')
      from unnest(p.proargtypes::oid[]) with ordinality argument(kind, n)) as arguments,
    (select coalesce(json_agg(json_build_object('name', p.proargnames[n], 'type', format_type(kind, null)) order by n), '[]')
      from unnest(p.proallargtypes) with ordinality listed(kind, n)
      where p.proargmodes[n] = 't') as "resultColumns"
  from pg_proc p
  where p.pronamespace = 'public'::regnamespace and p.prokind = 'f' and p.prorettype <> 'trigger'::regtype
  order by p.proname`

const NUMBERS = ['smallint', 'integer', 'bigint', 'real', 'double precision', 'numeric']

function typeOf(type: string, tables: Set<string>): string {
  if (type.endsWith('[]')) return `${typeOf(type.slice(0, -2), tables)}[]`
  if (NUMBERS.includes(type)) return 'number'
  if (type === 'boolean') return 'boolean'
  if (type === 'json' || type === 'jsonb') return 'Json'
  if (type === 'void') return 'undefined'
  if (tables.has(type)) return `Database['public']['Tables']['${type}']['Row']`
  return 'string'
}

function renderTypes(relations: Relation[], procedures: Procedure[]): string {
  const tables = new Set(relations.filter((relation) => !relation.isView).map((table) => table.name))
  const lines: string[] = []
  const write = (depth: number, line: string) => lines.push('  '.repeat(depth) + line)

  const nullable = (column: Column) => typeOf(column.type, tables) + (column.isNullable ? ' | null' : '')
  const writeColumns = (title: string, columns: Column[], describe: (column: Column) => string) => {
    write(4, `${title}: {`)
    for (const column of columns) write(5, `${column.name}${describe(column)}`)
    write(4, '}')
  }

  function writeRelation({ name, isView, columns, relationships }: Relation) {
    write(3, `${name}: {`)
    writeColumns('Row', columns, (column) => `: ${nullable(column)}`)
    if (!isView) {
      writeColumns('Insert', columns, (column) => {
        if (column.isGenerated) return '?: never'
        return `${column.isNullable || column.hasDefault ? '?' : ''}: ${nullable(column)}`
      })
      writeColumns('Update', columns, (column) =>
        column.isGenerated ? '?: never' : `?: ${nullable(column)}`,
      )
    }
    const shown = relationships.map((relationship) => `\n          ${JSON.stringify(relationship)},`)
    write(4, `Relationships: [${shown.join('')}${shown.length > 0 ? '\n        ' : ''}]`)
    write(3, '}')
  }

  function writeProcedure(procedure: Procedure) {
    write(3, `${procedure.name}: {`)
    if (procedure.arguments.length === 0) write(4, 'Args: never')
    else {
      write(4, 'Args: {')
      for (const argument of procedure.arguments) {
        const type = typeOf(argument.type, tables)
        const mayBeNull = argument.default?.startsWith('NULL') ?? false
        write(
          5,
          `${argument.name}${argument.default === null ? '' : '?'}: ${type}${mayBeNull ? ' | null' : ''}`,
        )
      }
      write(4, '}')
    }
    const columns = procedure.resultColumns.map(
      (column) => `${column.name}: ${typeOf(column.type, tables)} | null`,
    )
    const one = columns.length > 0 ? `{ ${columns.join('; ')} }` : typeOf(procedure.returns, tables)
    write(4, `Returns: ${one}${procedure.returnsSet ? '[]' : ''}`)
    write(3, '}')
  }

  write(0, '// Made by "npm run types" from supabase/migrations: do not edit.')
  write(
    0,
    'export type Json = string | number | boolean | null | { [key: string]: Json | undefined } | Json[]',
  )
  write(0, '')
  write(0, 'export type Database = {')
  write(1, 'public: {')
  write(2, 'Tables: {')
  relations.filter((relation) => !relation.isView).forEach(writeRelation)
  write(2, '}')
  write(2, 'Views: {')
  relations.filter((relation) => relation.isView).forEach(writeRelation)
  write(2, '}')
  write(2, 'Functions: {')
  procedures.forEach(writeProcedure)
  write(2, '}')
  write(2, 'Enums: Record<never, never>')
  write(2, 'CompositeTypes: Record<never, never>')
  write(1, '}')
  write(0, '}')
  return lines.join('\n') + '\n'
}

async function main() {
  const database = await openDatabase()
  const types = await database.asPlatform(async (tx) => {
    const relations = await tx.query<Relation>(RELATIONS)
    const procedures = await tx.query<Procedure>(PROCEDURES)
    return renderTypes(relations.rows, procedures.rows)
  })
  await database.close()

  if (!process.argv.includes('--check')) {
    await noteLanded()
    return writeFile(TARGET, types)
  }
  const current = await readFile(TARGET, 'utf8').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return ''
    throw error
  })
  if (current !== types) throw new Error('src/types/database.ts is stale: run "npm run types"')
}

main().catch((error: unknown) => {
  console.error(error instanceof Error ? error.message : error)
  process.exitCode = 1
})
