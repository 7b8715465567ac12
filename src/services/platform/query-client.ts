import {
  focusManager,
  isCancelledError,
  onlineManager,
  QueryClient,
  type MutationOptions,
  type Query,
  type QueryObserverOptions,
} from '@tanstack/react-query'

import { isReachableState } from '@/services/platform/online'
import { pause } from '@/utils/time'

import { onNetworkChange } from './device/network-state'

type Freshness = Pick<
  QueryObserverOptions,
  'staleTime' | 'gcTime' | 'refetchOnMount' | 'refetchOnReconnect' | 'refetchInterval'
>

/** How fresh data has to be; spread into a query's options. */
export const queryConfigs = {
  static: {
    staleTime: 900_000,
    gcTime: 3_600_000,
    refetchOnMount: false,
    refetchOnReconnect: false,
    refetchInterval: false,
  },
  semiStatic: {
    staleTime: 600_000,
    gcTime: 1_800_000,
    refetchOnMount: 'always',
    refetchOnReconnect: true,
    refetchInterval: false,
  },
  dynamic: {
    staleTime: 60_000,
    gcTime: 300_000,
    refetchOnMount: 'always',
    refetchOnReconnect: 'always',
    refetchInterval: false,
  },
  realtime: {
    staleTime: 0,
    gcTime: 60_000,
    refetchOnMount: 'always',
    refetchOnReconnect: 'always',
    refetchInterval: 30_000,
  },
} as const satisfies Record<string, Freshness>

/**
 * The backend has refused the request, and would do so again. Answers to table and procedure calls have no status,
 * but these classes of codes belong to the statuses 400 to 499.
 */
function isRefusal(error: unknown): boolean {
  const { status, code } = (error ?? {}) as { status?: unknown; code?: unknown }
  if (typeof status === 'number') return status >= 400 && status < 500
  return typeof code === 'string' && /^(22|23|42|P0001|PT4|PGRST[123])/.test(code)
}

const retryAtMost = (retries: number) => (failuresBefore: number, error: unknown) =>
  failuresBefore < retries && !isRefusal(error)

const waitBeforeRetry = (failuresBefore: number) => Math.min(1000 * 2 ** failuresBefore, 30_000)

/**
 * Waits for the read under way and then reads once more. Callers that come meanwhile share that second read. If the
 * first one was cancelled, a change has set the data, and there is no second.
 */
async function readOnceMore(query: Query): Promise<void> {
  const isCancelled = query.promise?.then(() => false, isCancelledError)
  await query.fetch().catch(() => undefined)
  if (!(await isCancelled) && !query.isDisabled()) await query.fetch().catch(() => undefined)
}

const TOO_LATE = 60_000

/** Makes the attempts that the cache's `retry` option allows. */
async function attempt<T>(work: () => Promise<T>, retry: MutationOptions['retry'] = false): Promise<T> {
  for (let failuresBefore = 0; ; failuresBefore++) {
    try {
      return await work()
    } catch (error) {
      const again =
        typeof retry === 'function'
          ? retry(failuresBefore, error as Error)
          : retry === true || failuresBefore < Number(retry)
      if (!again) throw error
      const failedAt = Date.now()
      await pause(waitBeforeRetry(failuresBefore))
      // Android stops the timers of an app in the background. So this may be hours later, when the user comes back.
      if (Date.now() - failedAt > TOO_LATE) throw error
    }
  }
}

/** The query client of the library, with two changes. */
class RegisterQueryClient extends QueryClient {
  /**
   * The library would cancel a read that is under way and start again at every change. On a busy evening none would
   * ever finish. Here the read finishes, and one more follows it, however many changes have come meanwhile. Callers
   * that have already put their own change into the cache pass `cancelRefetch: true`, so that the older answer does
   * not take it back for a moment.
   */
  override async refetchQueries(...[filters, options]: Parameters<QueryClient['refetchQueries']>) {
    if (options?.cancelRefetch !== undefined) return super.refetchQueries(filters, options)
    const underWay = this.getQueryCache().findAll({ ...filters, fetchStatus: 'fetching' })
    const isAtRest = (query: Query) => !underWay.includes(query) && (filters?.predicate?.(query) ?? true)
    await Promise.all([
      super.refetchQueries({ ...filters, predicate: isAtRest }, options),
      ...underWay.map(readOnceMore),
    ])
  }

  /**
   * When the app goes into the background between two attempts, the library would send the change much later, when
   * the cashier has long repeated it. So all attempts are one to the library. They end, and the caller hears how.
   */
  override defaultMutationOptions<T extends MutationOptions<unknown, Error, unknown>>(options?: T): T {
    const defaulted = super.defaultMutationOptions(options)
    const { mutationFn, retry } = defaulted
    if (options?._defaulted || !mutationFn) return defaulted
    return {
      ...defaulted,
      retry: false,
      mutationFn: (variables, context) => attempt(() => mutationFn(variables, context), retry),
    }
  }
}

// The library would stop all reads and writes while the browser is offline. Here they fail at once, and callers turn
// to the data on the device.
onlineManager.setEventListener(() => undefined)

export const queryClient = new RegisterQueryClient({
  defaultOptions: {
    queries: {
      staleTime: 600_000,
      gcTime: 1_800_000,
      retry: retryAtMost(3),
      retryDelay: waitBeforeRetry,
      networkMode: 'offlineFirst',
      refetchOnWindowFocus: false,
      refetchOnReconnect: 'always',
      refetchOnMount: 'always',
      refetchInterval: false,
    },
    mutations: { retry: retryAtMost(2), networkMode: 'offlineFirst' },
  },
})

export const setQueryCacheFocused = (focused: boolean): void => focusManager.setFocused(focused)

let isOnline = true

onNetworkChange((state) => {
  const wasOnline = isOnline
  isOnline = isReachableState(state)
  if (isOnline && !wasOnline) console.log('Network reconnected; the targeted app-data refresh follows')
})

export const getIsOnline = (): boolean => isOnline

export const handleMutationSuccess = (data: unknown, variables: unknown, label: string): void =>
  console.log('Mutation successful:', { data, variables, context: label })

export const handleMutationError = (error: unknown, variables: unknown, context: unknown): void =>
  console.error('Mutation error:', { error, variables, context })

export function handleQueryError(error: unknown): void {
  console.error('Query error:', error)
  if ((error as { status?: unknown } | null)?.status === 401)
    console.error('Unauthorized - redirect to login')
}
