/** How long to wait for a printer, in milliseconds. Tests set it. */
export const patience = {
  connect: 5000,
  /** A refusal means that another register prints there: it is tried again for so long. */
  busy: 30_000,
  /** For the answer to a question. A printer that stays silent is trusted from then on. */
  answer: 1000,
  /** For a printer that never answers: if another register prints there, it refuses within this time. */
  mute: 250,
  /** For a printer that has answered before. Another register may have it print something long. */
  silence: 10_000,
  /** Between two looks at a printer that has the text. */
  poll: 500,
  /** For the end of a print: the printer reports it, or hangs up. */
  end: 1000,
  /** Until a printer that has failed is tried again: at first, and at most. */
  retry: 2000,
  longestRetry: 10_000,
  /** Until a toast says that a ticket waits for its printer. One that works has printed by then. */
  toast: 1000,
}

/** The slowest printers need a millisecond for each character. */
export const timeToPrint = (text: string): number => text.length

/** Measures time without the device's clock, which may be set at any time. */
export const startClock = (): (() => number) => {
  const start = performance.now()
  return () => performance.now() - start
}
