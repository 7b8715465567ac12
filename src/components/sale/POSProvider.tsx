import { useMemo, useState, type ReactNode } from 'react'

import { type PaymentEntry, POSContext } from '@/hooks/usePOS'

const emptyEntry: PaymentEntry = {
  amount: 0,
  mobileNumber: '',
  product: '',
  reference: null,
  status: 'idle',
  error: null,
}

export function POSProvider({ children }: { children: ReactNode }) {
  const [entry, setEntry] = useState(emptyEntry)
  const value = useMemo(() => {
    const change = (changes: Partial<PaymentEntry>) => setEntry((previous) => ({ ...previous, ...changes }))
    return {
      ...entry,
      setAmount: (amount: number) => change({ amount }),
      setMobileNumber: (mobileNumber: string) => change({ mobileNumber }),
      setProduct: (product: string) => change({ product }),
      resetPOS: () => setEntry(emptyEntry),
    }
  }, [entry])
  return <POSContext value={value}>{children}</POSContext>
}
