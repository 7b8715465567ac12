import type { Table } from './table'

export const printingTables: Table[] = [
  // Kitchen tickets until they are on paper. A sign-out leaves them: they print until another account signs in.
  {
    name: 'print_jobs',
    columns: {
      id: 'TEXT PRIMARY KEY',
      profile_id: 'TEXT NOT NULL',
      ticket_id: 'TEXT NOT NULL',
      title: 'TEXT NOT NULL',
      signature: 'TEXT NOT NULL',
      text: 'TEXT NOT NULL',
      // 1 = it may be on paper: it was sent, and the printer has not said that it printed.
      is_sent: 'INTEGER NOT NULL DEFAULT 0',
      created_at: 'TEXT NOT NULL',
      // Both JSON
      ordered: 'TEXT',
      lines: 'TEXT',
      user_id: 'TEXT',
    },
  },
  // What this register has printed of the lines of tickets: they may be asked for again by hand.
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
  // Up to where this register has printed what others order, by location. It stays at a sign-out too: nobody would print
  // what comes until the next sign-in.
  {
    name: 'read_rounds',
    columns: { location_id: 'TEXT PRIMARY KEY', last_id: 'INTEGER NOT NULL', started_at: 'INTEGER NOT NULL' },
  },
  // The changes whose slips this register has printed itself
  { name: 'own_rounds', columns: { change_id: 'TEXT PRIMARY KEY' }, mostRows: 5000 },
]
