import type { BackendDatabase } from '../database'
import { hears, type Channel } from './channels'
import type { Row } from './filters'
import { encodeFrame } from './frames'
import { keyOf, listVisible, type PublishedTable } from './tables'

interface Change {
  id: number
  relation: number
  type: 'INSERT' | 'UPDATE' | 'DELETE'
  record: Row
  committed_at: Date
}

const PAGE = 500
/** This database is never vacuumed, so a long queue is truncated once it is empty. */
const LONG_QUEUE = 5000

/** Reads the oldest waiting changes, a page at a time, so that other requests can run in between. */
function createQueue(database: BackendDatabase) {
  let taken = 0
  return async (): Promise<Change[]> =>
    database.asPlatform(async (tx) => {
      const { rows } = await tx.query<Change>(
        `delete from realtime.changes
         where id in (select id from realtime.changes order by id limit ${PAGE}) returning *`,
      )
      taken += rows.length
      if (rows.length < PAGE && taken > LONG_QUEUE) {
        await tx.exec('truncate realtime.changes')
        taken = 0
      }
      return rows.sort((a, b) => a.id - b.id)
    })
}

function toData(table: PublishedTable, change: Change) {
  const { type, record } = change
  return {
    schema: table.schema,
    table: table.name,
    commit_timestamp: change.committed_at,
    type,
    columns: table.columns,
    ...(type !== 'DELETE' && { record }),
    ...(type !== 'INSERT' && { old_record: keyOf(table, record) }),
    errors: null,
  }
}

/** Sends the changes of one table to the channels that follow it, in their order. */
async function deliver(
  database: BackendDatabase,
  table: PublishedTable,
  changes: Change[],
  channels: Channel[],
) {
  const messages = channels.flatMap((channel) =>
    changes.flatMap((change) => {
      const isKeyOnly = change.type === 'DELETE' && !table.has_full_identity
      const row = isKeyOnly ? keyOf(table, change.record) : change.record
      const ids = channel.feeds
        .filter((feed) => hears(feed, table, { type: change.type, row }))
        .map(({ id }) => id)
      return ids.length > 0 ? [{ channel, change, ids }] : []
    }),
  )

  // Row rules are checked once for each caller. A deleted row has none left to check.
  const visible = new Map<string, Set<number>>()
  const nameOf = ({ caller }: Channel) => `${caller.role} ${caller.sub}`
  for (const { channel } of messages) {
    if (visible.has(nameOf(channel))) continue
    const asked = messages.filter(
      (message) => nameOf(message.channel) === nameOf(channel) && message.change.type !== 'DELETE',
    )
    const ids = await listVisible(
      database,
      channel.caller,
      table,
      asked.map(({ change }) => change),
    )
    visible.set(nameOf(channel), new Set(ids))
  }

  for (const { channel, change, ids } of messages) {
    // If the channel's caller has changed since the check, it gets nothing.
    if (change.type !== 'DELETE' && !visible.get(nameOf(channel))?.has(change.id)) continue
    channel.socket.send(encodeFrame(channel.topic, 'postgres_changes', { ids, data: toData(table, change) }))
  }
}

/** Sends every change to the channels after its commit. */
export async function followChanges(
  database: BackendDatabase,
  tables: PublishedTable[],
  listChannels: () => Channel[],
) {
  const takePage = createQueue(database)
  let isRunning = false
  let isWaiting = false

  async function passOn() {
    const changes = await takePage()
    if (changes.length === PAGE) isWaiting = true
    for (const table of tables) {
      const own = changes.filter(({ relation }) => relation === table.relation)
      if (own.length > 0) await deliver(database, table, own, listChannels())
    }
  }

  async function run() {
    isWaiting = true
    if (isRunning) return
    isRunning = true
    while (isWaiting) {
      isWaiting = false
      await passOn().catch((error: unknown) => console.error('Changes could not be passed on:', error))
    }
    isRunning = false
  }
  return database.listen('realtime', () => void run())
}
