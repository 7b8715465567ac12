/*
 * Adds the orders of a month to those a till already obeys, so that one process can serve as till
 * or as office. Clock, team member and payment dates are set directly through stores and services,
 * while reports come from one live report that stays open between orders. A report is exported as
 * csv and xlsx and read back from the files, so the audit sees what an owner would get. The
 * wrapped fetch and refusesTotals decide whether the backend's totals can be had.
 */
import { setClock } from '../moved-clock'
import { cart, furtherOrders } from '../till/register'

import { saveAsTicket } from '@/services/app/cart-tickets'
import { onlineOrderService } from '@/services/domain/online-order-service'
import { updatePaymentCreationDate } from '@/services/domain/payments/payment-changes'
import { shareReport } from '@/services/domain/reports/export'
import { businessDaysOf, filterFromPreset, filterFromSelection } from '@/services/domain/reports/filter'
import { createLiveReport } from '@/services/domain/reports/live-report'
import * as reconciliation from '@/services/domain/reconciliation-service'
import { learnBackendTime } from '@/services/platform/backend-clock'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { useTeamStore } from '@/store/useTeamStore'
import type { ClockSession, TeamMember } from '@/types/team'

import { lastSharedFile, readSharedSheets } from '../report-files'
import type { MonthOrder, Period, SeenReport, WallTime } from './orders'

// A register of the month: what a till can do, over the days, and what the owner looks at.

type OrderTo<Deed> = Extract<MonthOrder, { do: Deed }>

const pad = (number: number) => String(number).padStart(2, '0')
/**
 * Without a zone in the text, the time is read in the zone of the process, which makes it the time
 * on the shop's wall.
 */
const timeOf = ({ date, hour, minute }: WallTime) => new Date(`${date}T${pad(hour)}:${pad(minute)}:00`)

const ownerId = () => useAuthStore.getState().user!.id

/** Not this register's clock alone: one that is months behind the last answer has lost its time. */
function moveTime(at: WallTime | null) {
  setClock(at && timeOf(at).getTime())
  // Comes after setClock, so that the time passed on is read from the clock as it was just set.
  learnBackendTime(new Date().toUTCString(), Date.now(), Date.now())
}

/**
 * Without a member both fields become null and the owner is at the till. The session borrows the
 * member's id, and the casts hide that other fields are absent.
 */
function clockIn({ member }: OrderTo<'clock in'>) {
  const session = member && { id: member.id, team_member_id: member.id, is_active: true }
  useTeamStore.setState({
    currentTeamMember: member && ({ id: member.id, is_active: true } as TeamMember),
    currentSession: session as ClockSession | null,
  })
}

async function takeIn({ orderId }: OrderTo<'take in'>) {
  const orders = await onlineOrderService.getOnlineOrders(ownerId())
  await onlineOrderService.convertOnlineOrderToTicket(
    orders.find(({ id }) => id === orderId)!,
    {
      businessOwnerId: ownerId(),
      locationId: getCurrentLocationId(),
    },
  )
}

async function backdate({ reference, to }: OrderTo<'backdate'>) {
  // Fails unless exactly one payment has the reference, so no other one can be moved by mistake.
  const { data } = await supabase.from('payments').select('id').match({ reference }).single().throwOnError()
  await updatePaymentCreationDate(data.id, timeOf(to).toISOString())
}

// The owner's report stays open all month

let refusesTotals = false
/**
 * Kept before fetch is replaced, since the wrapper passes every other request on to it.
 */
const send = globalThis.fetch
globalThis.fetch = async (...request) =>
  refusesTotals && String(request[0]).includes('/rpc/get_unified_sales_report')
    ? Response.json({ message: 'Refused' }, { status: 500 })
    : send(...request)

const filterOf = ({ first, last, isToday, member }: Period) =>
  isToday
    ? filterFromPreset('today')
    : filterFromSelection({
        startDate: first,
        endDate: last,
        isAllDay: true,
        deviceFilter: 'all',
        ...(member ? { salesScopeType: 'teamMember', salesScopeId: member.id } : { salesScopeType: 'all' }),
      })!

/**
 * Made for the first report and used for the later ones, so anything stale it holds over the days
 * shows in the audit.
 */
let live: ReturnType<typeof createLiveReport> | undefined

async function readReport({ period, hasTotals }: OrderTo<'report'>): Promise<SeenReport> {
  // Set before the report is made or given a filter, as either may send the request.
  refusesTotals = !hasTotals
  const place = { userId: ownerId(), locationId: getCurrentLocationId(), onlyMemberId: null }
  live ??= createLiveReport({ ...place, ...businessDaysOf() }, filterOf(period))
  const leave = live.follow()
  // The report is followed while the filter loads and left afterwards, like a screen that is
  // opened and closed.
  await live.setFilter(filterOf(period))
  leave()
  const { figures, error } = live.store.getState()
  if (error) throw new Error(error)

  await shareReport(figures, 'sales', 'csv')
  // Drops the character in front of the first section. An empty line parts the sections, and their
  // first row is the name.
  const sections = String(lastSharedFile().content).slice(1).split('\r\n\r\n')
  // A plain split at commas, so names and figures in the export must not contain any.
  const tables = sections.map((section) => section.split('\r\n').map((row) => row.split(',')))
  const csv = Object.fromEntries(tables.map(([name, ...rows]) => [name![0]!, rows]))
  // Shared after the csv was read, because lastSharedFile returns the latest file.
  await shareReport(figures, 'sales', 'xlsx')
  return { chart: figures.netSalesChart, files: { csv, xlsx: readSharedSheets() } }
}

async function reconcile() {
  const { listUnsentSales, listUnattributedPayments, listSuspectedDuplicates, listInventoryDrift } =
    reconciliation
  const checks = [listUnsentSales, listUnattributedPayments, listSuspectedDuplicates, listInventoryDrift]
  // Findings of the four checks form one list; empty means that nothing was found.
  return (await Promise.all(checks.map((check) => check()))).flat()
}

/**
 * The type asks for a handler for each deed of MonthOrder, so a new order without one does not
 * compile.
 */
const orders: { [Deed in MonthOrder['do']]: (order: OrderTo<Deed>) => Promise<unknown> } = {
  'set the clock': async ({ at }) => moveTime(at),
  'clock in': async (order) => clockIn(order),
  'save ticket': async ({ name }) => (await saveAsTicket(cart, { name }))?.ticket.id,
  recall: ({ ticketId }) => cart.getState().recallOrder(ticketId),
  'take in': takeIn,
  backdate,
  report: readReport,
  reconcile,
}
// Extends the till's own table in place; a deed of the same name there would be replaced.
Object.assign(furtherOrders, orders)
