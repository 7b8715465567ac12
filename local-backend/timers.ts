import type { BackendDatabase } from './database'

const HOUR_MS = 3_600_000

/** What the timer of a hosted project does, now and every hour: each location has its own midnight. */
export function startTimers(database: BackendDatabase, everyMs = HOUR_MS) {
  const run = () =>
    database
      .asPlatform((tx) => tx.query('select public.update_overdue_expenses()'))
      .catch((error: unknown) => console.error('Bills could not be marked as overdue:', error))
  const timer = setInterval(run, everyMs)
  void run()
  return () => clearInterval(timer)
}
