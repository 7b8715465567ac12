import type { WebSocket } from 'ws'

import type { Claims } from '../tokens'
import { parseFilter, type Filter, type Row } from './filters'
import type { PublishedTable } from './tables'

/** One change feed of a channel, as its client asked for it. */
export interface Feed {
  id: number
  event: string
  schema: string
  table?: string
  filter?: string
  condition: Filter | null
}

/** A topic that one client has joined. */
export interface Channel {
  socket: WebSocket
  topic: string
  joinRef: string | null
  caller: Claims
  feeds: Feed[]
  hearsItself: boolean
  wantsReceipts: boolean
}

let feeds = 0

interface WantedFeed {
  event?: string
  schema?: string
  table?: string
  filter?: string
}

export function readFeeds(wanted: unknown): Feed[] {
  return ((wanted ?? []) as WantedFeed[]).map(({ event = '*', schema = 'public', table, filter }) => ({
    id: (feeds += 1),
    event,
    schema,
    table,
    filter,
    condition: filter ? parseFilter(filter) : null,
  }))
}

export const isFeedOf = (feed: Feed, table: PublishedTable) =>
  feed.schema === table.schema && (!feed.table || feed.table === '*' || feed.table === table.name)

/** Whether a feed can never report anything, because its table is not published or its filter cannot be read. */
export function isDeaf(feed: Feed, tables: PublishedTable[]): boolean {
  const followed = tables.filter((table) => isFeedOf(feed, table))
  if (!feed.filter) return followed.length === 0
  const column = feed.condition?.column
  return !followed.some((table) => table.columns.some(({ name }) => name === column))
}

export const hears = (feed: Feed, table: PublishedTable, change: { type: string; row: Row }) =>
  isFeedOf(feed, table) &&
  (feed.event === '*' || feed.event.toUpperCase() === change.type) &&
  (!feed.filter || feed.condition?.matches(change.row) === true)
