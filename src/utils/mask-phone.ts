/** The owner can recognise the number, but nobody can call it. */
export const maskPhone = (phone: string): string => `****${phone.slice(-4)}`
