import { mayBeOnline } from '@/services/platform/online'

import * as assignment from './assignment'
import { completePaidTicket } from './completion'
import * as outbox from './outbox'
import * as lineKeys from './line-keys'
import * as lists from './lists'
import * as offline from './offline-reads'
import * as queries from './queries'
import * as cache from './read-cache'
import * as records from './records'
import { withRetry } from './retry'
import * as save from './save'
import * as status from './status'
import * as structure from './structure'
import { formatTimeAgo } from './ticket-age'

/**
 * Open orders. The read cache has the backend's tickets as they were last read, the outbox those with changes that wait
 * to be sent. A ticket in both is read from the outbox.
 */
export const ticketService = {
  isOnline: mayBeOnline,
  withRetry,

  // Records
  ...lineKeys,
  formatTimeAgo,
  isVoidedStatus: records.isVoidedStatus,
  serializeModifiers: records.serializeModifiers,
  parseModifiers: records.parseModifiers,
  buildTicketPayload: records.buildTicketPayload,
  buildTicketItemPayloads: records.buildTicketItemPayloads,
  snapshotTicketBundle: records.snapshotTicketBundle,

  // Writing
  ...save,
  updateTicketOnline: save.saveTicketOnline,
  ...status,
  completePaidTicket,
  ...assignment,
  ...structure,

  // The outbox
  hasPendingLocalTicket: outbox.hasPendingLocalTicket,
  isLocalPendingCompleted: outbox.isLocalPendingCompleted,
  getPendingTerminalTicketIds: outbox.getPendingTerminalTicketIds,
  getLocalTicketOrigin: outbox.getLocalTicketOrigin,
  promoteCachedTicketToPending: outbox.promoteCachedTicketToPending,
  loadLocalTicketBundle: outbox.loadLocalTicketBundle,
  deleteLocalTicket: outbox.deleteLocalTicket,
  requestTicketSync: outbox.requestTicketSync,

  // Reading
  ...lists,
  ...queries,
  getOfflineTickets: offline.getOfflineTickets,
  getOfflineTicketsWithItems: offline.getOfflineTicketsWithItems,
  getOfflineTicketById: offline.getOfflineTicketById,
  getOfflineTeamMemberMap: offline.getOfflineTeamMemberMap,
  getOfflineItemDepartmentMap: offline.getOfflineItemDepartmentMap,
  mergePendingTicketsWithCached: records.mergePendingTicketsWithCached,

  // The read cache
  getCachedTicketById: offline.getCachedTicketById,
  getCachedTicketsWithItems: offline.getCachedTicketsWithItems,
  cacheTicketsWithItems: cache.cacheTicketsWithItems,
  pruneCachedTicketsForScope: cache.pruneCachedTicketsForScope,
  buildCachedTicketWhere: cache.buildCachedTicketWhere,
  mapCachedTicketsWithItems: cache.mapCachedTicketsWithItems,
}

export type TicketService = typeof ticketService
