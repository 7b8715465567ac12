import { persistDebugLog } from '@/services/platform/database/engine'

/** Not waited for: a clock-in must not take longer for its log line. */
export const log = (level: 'info' | 'warn' | 'error', message: string, data?: unknown, context?: unknown) =>
  void persistDebugLog(level, 'TeamSyncService', message, data, context)

/** For work whose failure must not reach whoever asked for it. */
export async function warnOnFailure<Result>(
  failure: string,
  fallback: Result,
  work: () => Promise<Result>,
): Promise<Result> {
  try {
    return await work()
  } catch (error) {
    console.warn(`[TeamSyncService] ${failure}:`, error)
    return fallback
  }
}
