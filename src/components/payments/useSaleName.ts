import { useEffect, useState } from 'react'

import { nameSale } from '@/services/domain/cart/whose-payment'
import type { CartLine } from '@/types/cart'

/** Whose sale is charged, once that is read. */
export function useSaleName(lines: CartLine[]): string | undefined {
  const [name, setName] = useState<string>()
  useEffect(() => {
    let isLatest = true
    void nameSale(lines).then((found) => isLatest && setName(found))
    return () => {
      isLatest = false
    }
  }, [lines])
  return name
}
