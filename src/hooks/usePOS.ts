/*
 * Hands a component the payment values and their setters from the nearest POSContext provider, and
 * throws when there is none.
 */
import { createContext, use } from 'react'

export interface PaymentEntry {
  amount: number
  mobileNumber: string
  product: string
  reference: string | null
  status: string
  error: string | null
}

interface POSContextValue extends PaymentEntry {
  setAmount: (amount: number) => void
  setMobileNumber: (mobileNumber: string) => void
  setProduct: (product: string) => void
  resetPOS: () => void
}

/**
 * The null default lets usePOS tell a missing provider from a real value.
 */
export const POSContext = createContext<POSContextValue | null>(null)

/** A payment entered by hand, apart from the cart. */
export function usePOS(): POSContextValue {
  const context = use(POSContext)
  if (!context) throw new Error('usePOS must be used within a POSProvider')
  return context
}
