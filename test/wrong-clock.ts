import { kvStorage } from '@/services/platform/kv-storage'

const TIMERS = ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] as const
const STEPS = ['performance', 'queueMicrotask', 'nextTick', 'setImmediate', 'clearImmediate'] as const

afterEach(() => void jest.useRealTimers())

/** From here on, this device's clock is so many milliseconds ahead. The register knows after the backend's next answer. */
export function setClockAhead(ms: number): void {
  jest.useFakeTimers({ now: Date.now() + ms, doNotFake: [...TIMERS, ...STEPS] })
  // Or the clock would be taken for one that was set by hand.
  kvStorage.remove('backend-clock')
}
