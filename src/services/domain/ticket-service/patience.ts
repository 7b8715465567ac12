/** A guest is waiting: without an answer in this time, the register goes by what it has. */
export const PATIENCE_MS = 2000
