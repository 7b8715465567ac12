import { until } from './until'

const realFetch = globalThis.fetch

function aSignal() {
  let give = () => {}
  const isThere = new Promise<void>((resolve) => (give = resolve))
  return { isThere, give }
}

/**
 * Holds back the answers to requests for this table, "rpc/…" or "otp" until `release`. `whenAsked` resolves when the
 * backend has carried out the first of them.
 */
export function holdAnswers(table: string) {
  const asked = aSignal()
  const released = aSignal()
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (address, request) => {
    const answer = await realFetch(address, request)
    if (new URL(String(address)).pathname.endsWith(`/v1/${table}`)) {
      asked.give()
      await released.isThere
    }
    return answer
  })
  return { whenAsked: () => asked.isThere, release: released.give }
}

/** Withholds all that is read from the backend, until the returned function is called. Writes are answered as ever. */
export function holdReads(): () => void {
  const released = aSignal()
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (address, request) => {
    if (request?.method === 'GET' || String(address).includes('/rpc/sum_')) await released.isThere
    return realFetch(address, request)
  })
  return released.give
}

/** No answer arrives before it is let through. */
export function stopAnswers() {
  const asked: string[] = []
  const letThrough: (() => void)[] = []
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (address, init) => {
    const answer = await realFetch(address, init)
    await new Promise<void>((resolve) => {
      letThrough.push(resolve)
      asked.push(new URL(String(address)).pathname.replace('/rest/v1/', ''))
    })
    return answer
  })
  return {
    asked,
    /** What is asked together travels together: each list is one wait. */
    async expectTrips(trips: string[][]) {
      for (const trip of trips) {
        await until(async () => asked.length >= trip.length)
        expect(asked.splice(0).sort()).toEqual(trip)
        letThrough.splice(0).forEach((pass) => pass())
      }
    },
  }
}
