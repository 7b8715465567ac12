/** A guest is waiting: after this, what the register knows is taken. */
export const PATIENCE_MS = 2000
