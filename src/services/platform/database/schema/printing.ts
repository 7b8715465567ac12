import type { Table } from './table'

export const printingTables: Table[] = [
  // Kitchen tickets that are not printed yet. After a sign-out they still print, until another account signs in.
  {
    name: 'print_jobs',
    columns: {
      id: 'TEXT PRIMARY KEY',
      profile_id: 'TEXT NOT NULL',
      ticket_id: 'TEXT NOT NULL',
      title: 'TEXT NOT NULL',
      signature: 'TEXT NOT NULL',
      text: 'TEXT NOT NULL',
      // 1 = sent, but the printer has not confirmed it. It may be on paper.
      is_sent: 'INTEGER NOT NULL DEFAULT 0',
      created_at: 'TEXT NOT NULL',
      // Both JSON
      ordered: 'TEXT',
      lines: 'TEXT',
      user_id: 'TEXT',
    },
  },
  // Which ticket lines this register has printed, in case somebody asks for them again.
  {
    name: 'printed_lines',
    columns: {
      row_id: 'INTEGER PRIMARY KEY',
      id: 'TEXT NOT NULL',
      quantity: 'NUMERIC NOT NULL',
      note: 'TEXT NOT NULL',
    },
    indexes: { idx_printed_lines_id: 'id' },
    mostRows: 20000,
  },
  // Up to which order of other registers this one has printed, by location. It stays after a sign-out, since orders
  // still print then.
  {
    name: 'read_rounds',
    columns: { location_id: 'TEXT PRIMARY KEY', last_id: 'INTEGER NOT NULL', started_at: 'INTEGER NOT NULL' },
  },
  // Changes to tickets that this register has printed itself
  { name: 'own_rounds', columns: { change_id: 'TEXT PRIMARY KEY' }, mostRows: 5000 },
]
