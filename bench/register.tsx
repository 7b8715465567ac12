/*
 * Runs one register as a child process that is steered by messages. Each message carries a number
 * and an order. The order is carried out and the answer goes back under the same number. Opening
 * comes first: it signs in, fills the stores, loads the startup data and mounts the background
 * work, which then runs until the process ends. The variants and the replaced screen modules have
 * to be imported before the app's modules, since they change how those are found and loaded.
 */
import './node-variants'
import './no-screen'
import { cutLine, layLine, type Line, traffic } from './slow-line'
import '../test/register-settings'

import { QueryClientProvider } from '@tanstack/react-query'
import { useEffect } from 'react'
import { create } from 'react-test-renderer'

import { BackgroundOrderReceiver } from '@/components/tickets/BackgroundOrderReceiver'
import { showDeviceTickets } from '@/hooks/queries/tickets/device-lists'
import { useTablesWithStatus } from '@/hooks/queries/useTables'
import { useUserNotificationCounts } from '@/hooks/queries/useUserNotifications'
import { useBackgroundDuties } from '@/hooks/shell/useBackgroundDuties'
import { AuthContext, type AuthContextValue } from '@/hooks/useAuth'
import { useIsOnline } from '@/hooks/useIsOnline'
import { saveAsTicket } from '@/services/app/cart-tickets'
import { keepSending } from '@/services/app/recovery/pending-sync'
import { resumeAfterReconnect } from '@/services/app/recovery/resume'
import { runAppReconnectRecovery } from '@/services/app/recovery/run'
import { takeOverRegister } from '@/services/app/session/sign-out'
import type { StartupMachine } from '@/services/app/startup/machine'
import { preloadStartupData } from '@/services/app/startup/preload'
import { createCart } from '@/services/domain/cart/cart-store'
import { createBackendWatch } from '@/services/platform/backend-watch'
import { attachWatch, reportNetworkState } from '@/services/platform/device/network-state.node'
import { deviceEvents } from '@/services/platform/events'
import { initNetworkMonitoring, NetworkProvider } from '@/services/platform/network-handler'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'
import type { CatalogItem, ItemVariation } from '@/types/catalog'
import type { Location } from '@/types/location'

import { assignPrinter } from '../test/assign-printer'
import type { TestPrinter } from '../test/printer'

// A register with all that it does in the background, and no screens. It does what the measuring program says.

interface Opening {
  do: 'open'
  email: string
  password: string
  location: Location
  /**
   * The register that gets a printer also prints the tickets it receives by itself.
   */
  printer?: TestPrinter['record']
}

/**
 * These travel between processes as messages, so they hold plain data and no functions.
 */
export type Order =
  | Opening
  | { do: 'lay line'; line: Line; seed: number }
  | { do: 'cut line'; isDown: boolean }
  | { do: 'save'; name: string; dish: { item: CatalogItem; variation: ItemVariation } }
  | { do: 'look for web orders' }
  | { do: 'count' }

/** Since the line was laid, in addresses, bodies and the feeds' messages, without headers. */
export type Traffic = typeof traffic & {
  /** When it last came back online, in epoch milliseconds. */
  onlineAt: number
}

/**
 * Set while opening, before the background work is mounted, which reads it at its first drawing.
 */
let userId = ''
/**
 * Stays 0 until the register is online for the first time.
 */
let onlineAt = 0

/**
 * What a signed-in register has mounted beside its screens, the notices that the sale screen counts, and the tables.
 */
function Background() {
  const isOnline = useIsOnline()
  useBackgroundDuties({ userId, isOnline, initState: 'ready' })
  useUserNotificationCounts()
  useTablesWithStatus({ refetchInterval: 20_000 })
  // Starts once, with the user of that moment. What keepSending returns is the effect's cleanup.
  useEffect(() => keepSending(userId), [])
  // Runs when the state changes and not at each drawing. Going offline leaves the last time as it
  // is.
  useEffect(() => {
    if (isOnline) onlineAt = Date.now()
  }, [isOnline])
  return <BackgroundOrderReceiver />
}

async function open({ email, password, location, printer }: Opening) {
  const { data, error } = await supabase.auth.signInWithPassword({ email, password })
  if (error) throw error
  const { user, session } = data
  userId = user.id
  // Comes before the stores are filled and the data is loaded for this user.
  await takeOverRegister(userId, queryClient)
  useAuthStore.getState().setUser(user)
  useLocationStore.setState({ currentLocation: location, locations: [location] })
  const loaded = await preloadStartupData({ userId, locationId: location.id, report: () => undefined })
  if (!loaded.success) throw new Error(loaded.error)
  const { decision, setDecision } = usePosRuntimePolicyStore.getState()
  // Replaces the mode alone and keeps the other fields of the decision.
  setDecision({ ...decision, mode: 'online-verified' })
  if (printer) {
    await assignPrinter(printer)
    useTicketDisplaySettingsStore.getState().setAutoPrintReceivedTickets(true)
  }
  const watch = createBackendWatch(reportNetworkState)
  attachWatch(watch)
  watch.setConnected(true)
  initNetworkMonitoring()
  // Has getScene and nothing else, and the cast below hides that from the type checker. If
  // resumeAfterReconnect comes to use another member of the machine, it has to be added here. The
  // scene is fixed: it says online and ready even while the line is cut.
  const machine = { getScene: () => ({ userId, isOnline: true, initState: 'ready' }) }
  // Listens before the tree is mounted, so that a request raised by the mounted work finds its
  // listener.
  deviceEvents.on('app_reconnect_recovery_requested', () =>
    resumeAfterReconnect(machine as unknown as StartupMachine, () =>
      runAppReconnectRecovery({ userId, session }),
    ),
  )
  create(
    <QueryClientProvider client={queryClient}>
      <NetworkProvider>
        <AuthContext value={{ user, session } as AuthContextValue}>
          <Background />
        </AuthContext>
      </NetworkProvider>
    </QueryClientProvider>,
  )
}

/**
 * Each order gets a new cart with a single dish. The ticket is saved without printing here. The
 * answer is true when a ticket was stored, and does not wait for the list of the device's tickets
 * to be shown again.
 */
async function save({ name, dish: { item, variation } }: Extract<Order, { do: 'save' }>) {
  const cart = createCart()
  cart.getState().addItem(item, variation, 1)
  const stored = await saveAsTicket(cart, { name, autoPrint: false })
  if (stored) void showDeviceTickets()
  return stored !== null
}

async function carryOut(order: Order): Promise<unknown> {
  switch (order.do) {
    case 'open':
      return open(order)
    case 'lay line':
      // The counters are changed in place, because the module that exports this object goes on
      // using the same one.
      Object.assign(traffic, { requests: 0, bytes: 0, cutOff: [] })
      return layLine(order.line, order.seed)
    case 'cut line':
      return cutLine(order.isDown)
    case 'save':
      return save(order)
    case 'look for web orders':
      // Settles when the refetch is over, so whoever asked can tell how long it took.
      return queryClient.refetchQueries({ queryKey: queryKeys.onlineOrders.all() })
    case 'count':
      // A copy of the counters as they are now, joined by the time kept in this module.
      return { ...traffic, onlineAt }
  }
}

for (const method of ['log', 'warn', 'error'] as const) console[method] = () => undefined
// When the measuring program ends, its channel closes. Without this line the timers and feeds
// would keep the register running alone.
process.once('disconnect', () => process.exit())
process.on('message', ({ number, order }: { number: number; order: Order }) => {
  // Orders are not queued: a second one may begin before the first is done and finish earlier, so
  // the answer is matched by its number. An order without a result answers null, since an
  // undefined field would be dropped on the way. An error is sent as the text of its stack.
  carryOut(order).then(
    (result) => process.send!({ number, result: result ?? null }),
    (error) => process.send!({ number, error: String(error?.stack ?? error) }),
  )
})
