/** How long a printer is given, in milliseconds. Tests set it. */
export const patience = {
  connect: 5000,
  /** A refusal means that another register prints there: it is tried again for so long. */
  busy: 30_000,
  /** For the answer to a question. One that stays silent is trusted from then on. */
  answer: 1000,
  /** For one that is known to be silent: its refusal comes as fast as an answer would. */
  mute: 250,
  /** For one that has answered before. Another register may have it print something long. */
  silence: 10_000,
  /** Between two looks at a printer that has the text. */
  poll: 500,
  /** For what is printed anyway when nobody has asked for it, and for hanging up. */
  end: 1000,
  /** Until a printer that has failed is tried again: at first, and at most. */
  retry: 2000,
  longestRetry: 10_000,
  /** Until a toast says that a ticket is stored. One that is well has printed by then. */
  toast: 1000,
}

/** What the slowest of them print of a text in that time. */
export const timeToPrint = (text: string): number => text.length

/** Stops the clock of the device from deciding, which may be set at any time. */
export const startClock = (): (() => number) => {
  const start = performance.now()
  return () => performance.now() - start
}
