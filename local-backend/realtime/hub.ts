/*
 * Keeps the open channels of all connections in memory and passes broadcasts between them. Joining
 * and leaving replace the channel list at once, then bring realtime.listened in line with the
 * feeds that remain. Broadcasts go straight from memory to the sockets and need no database.
 */
import type { WebSocket } from 'ws'

import type { BackendDatabase } from '../database'
import { isFeedOf, type Channel } from './channels'
import { encodeBroadcast, type Broadcast } from './frames'
import type { PublishedTable } from './tables'

/** Who listens to what. */
export function createHub(database: BackendDatabase, tables: PublishedTable[]) {
  let channels: Channel[] = []
  let listened = ''
  let update = Promise.resolve()

  /** Only changes of followed tables are queued. Resolves when the database knows which. */
  function updateListened() {
    const write = async () => {
      const relations = tables
        .filter((table) => channels.some(({ feeds }) => feeds.some((feed) => isFeedOf(feed, table))))
        .map(({ relation }) => relation)
      // Most joins and leaves do not change the set of followed tables, so they can skip the
      // transaction.
      if (listened === String(relations)) return
      await database.asPlatform(async (tx) => {
        await tx.query('delete from realtime.listened')
        await tx.query('insert into realtime.listened select unnest($1::oid[])', [relations])
      })
      listened = String(relations)
    }
    // Writes run one after another, and each reads the channels only when its turn comes, so the
    // last one sees the latest list. Passing `write` twice keeps the queue going after a failed
    // write.
    update = update.then(write, write)
    return update
  }

  const find = (socket: WebSocket, topic: string) =>
    channels.find((channel) => channel.socket === socket && channel.topic === topic)

  return {
    find,
    list: () => channels,
    /** Replaces an earlier channel of this topic on the same connection. */
    join(channel: Channel) {
      const earlier = find(channel.socket, channel.topic)
      channels = [...channels.filter((one) => one !== earlier), channel]
      return updateListened()
    },
    leave(socket: WebSocket, topic?: string) {
      // Without a topic, all channels of the socket go.
      channels = channels.filter((one) => one.socket !== socket || (topic && one.topic !== topic))
      return updateListened()
    },
    broadcast(message: Pick<Broadcast, 'topic' | 'event' | 'isJson' | 'payload'>, sender?: Channel) {
      const bytes = encodeBroadcast(message)
      for (const channel of channels) {
        const isWanted = channel !== sender || channel.hearsItself
        if (channel.topic === message.topic && isWanted) channel.socket.send(bytes)
      }
    },
  }
}

export type Hub = ReturnType<typeof createHub>
