import { randomUUID } from 'node:crypto'

import { createClient } from '@supabase/supabase-js'
import WebSocket from 'ws'

import { backend } from '@test/backend'
import { signToken } from '../tokens'

/** A client of a new owner. Rows need no account behind them. */
export function newOwner() {
  const userId = randomUUID()
  const client = createClient(backend.url, signToken({ role: 'authenticated', sub: userId }), {
    auth: { persistSession: false, autoRefreshToken: false },
    realtime: { transport: WebSocket as never },
  })
  return { client, userId }
}

export type Client = ReturnType<typeof newOwner>['client']

/** If the backend refuses a row, the test fails with its message. */
export async function insertAll(client: Client, tables: Record<string, object[]>) {
  for (const [table, rows] of Object.entries(tables)) {
    await client.from(table).insert(rows, { defaultToNull: false }).throwOnError()
  }
}
