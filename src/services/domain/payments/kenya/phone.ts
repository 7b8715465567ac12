/** With the country's code, once, and nothing but digits. Customers' numbers may have their 0 behind the code. */
export const toKenyanNumber = (typed: string): string => typed.replace(/\D/g, '').replace(/^(254)*0?/, '254')

export const isKenyanNumber = (typed: string): boolean => toKenyanNumber(typed).length === 12
