// Import this file first: from then on, this process lives at the time that `setClock` sets.

const RealDate = Date
let ahead = 0

globalThis.Date = class extends RealDate {
  constructor(...args: []) {
    super(...(args.length > 0 ? args : ([RealDate.now() + ahead] as unknown as [])))
  }
  static now = () => RealDate.now() + ahead
} as DateConstructor

// Its backend lives at that time too, or every answer would tell of a wrong clock.
const realFetch = globalThis.fetch
globalThis.fetch = async (...asked) => {
  const answer = await realFetch(...asked)
  const read = answer.headers.get.bind(answer.headers)
  answer.headers.get = (name) => (name === 'date' ? new Date().toUTCString() : read(name))
  return answer
}

/** The clock goes on from there. Null is the machine's own time. */
export function setClock(time: number | null): void {
  ahead = time === null ? 0 : time - RealDate.now()
}
