/** Enough for its owner to know the number again, too little to call it. */
export const maskPhone = (phone: string): string => `****${phone.slice(-4)}`
