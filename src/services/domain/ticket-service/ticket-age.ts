import { backendNow } from '@/services/platform/backend-clock'

/** "Just now", "45m", "2h 5m" or "3d ago". Empty for what is no time. */
export function formatTimeAgo(time: string | null | undefined, now = backendNow().getTime()): string {
  const minutes = Math.floor((now - Date.parse(time ?? '')) / 60_000)
  const hours = Math.floor(minutes / 60)
  if (Number.isNaN(minutes)) return ''
  if (minutes < 1) return 'Just now'
  if (hours < 1) return `${minutes}m`
  return hours < 24 ? `${hours}h ${minutes % 60}m` : `${Math.floor(hours / 24)}d ago`
}
