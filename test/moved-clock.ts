// Import this file first: from then on, this process lives at the time that it is given.

const RealDate = Date
let ahead = 0

globalThis.Date = class extends RealDate {
  constructor(...given: []) {
    super(...(given.length > 0 ? given : ([RealDate.now() + ahead] as unknown as [])))
  }
  static now = () => RealDate.now() + ahead
} as DateConstructor

/** The clock goes on from there. Null is the machine's own time. */
export function setClock(time: number | null): void {
  ahead = time === null ? 0 : time - RealDate.now()
}
