export const PIN_LENGTH = 4

/** Stands for a PIN that the operator may not see. */
export const HIDDEN_PIN = '•'.repeat(PIN_LENGTH)
