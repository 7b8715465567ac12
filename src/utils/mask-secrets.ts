// Whole words in the names of fields. "shipping" and "opinion" stay readable.
const secretWords =
  /(^|_)(pins?|passwords?|passcodes?|passphrase|tokens?|secrets?|bank|iban|routing|accountnumber|account_number|card|cvv|cvc|api_?key|private_?key|authorization)(_|$)/

const wordsOf = (field: string) => field.replace(/([a-z0-9])([A-Z])/g, '$1_$2').toLowerCase()

export const isSecret = (field: string): boolean => secretWords.test(wordsOf(field))

/** A copy for the log, without PINs, passwords, tokens and bank data, at any depth. The fields' names decide. */
export function maskSecrets(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(maskSecrets)
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value).map(([field, inner]) => [
      field,
      isSecret(field) && inner != null ? '***' : maskSecrets(inner),
    ]),
  )
}
