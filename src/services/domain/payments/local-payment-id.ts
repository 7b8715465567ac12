/** The backend numbers payments from here on. Registers number their own copies from 1. */
const firstBackendId = 10_000_000_000

/**
 * Whether the number means a sale on this device only. The backend must not be asked about it: there it could mean
 * another customer's sale, or none.
 */
export const isLocalPaymentId = (id: number): boolean => id < firstBackendId
