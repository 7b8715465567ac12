/** A new name for each subscription. Two with one name would share a channel, and closing one would end both. */
export function createSafeRealtimeChannelName(base: string): string {
  const randomSuffix = Math.random().toString(36).slice(2, 10)
  return `${base.trim().replace(/\s+/g, '-')}-${Date.now()}-${randomSuffix}`
}
