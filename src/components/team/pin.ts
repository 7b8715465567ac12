export const PIN_LENGTH = 4

/** Stands for a PIN that is not to be seen. */
export const HIDDEN_PIN = '•'.repeat(PIN_LENGTH)
