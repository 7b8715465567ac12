/** With the country's code and nothing but digits. */
export function toKenyanNumber(typed: string): string {
  const digits = typed.replace(/\D/g, '').replace(/^0/, '254')
  return digits.startsWith('254') ? digits : `254${digits}`
}

export const isKenyanNumber = (typed: string): boolean => toKenyanNumber(typed).length === 12
