import type { ReactNode } from 'react'

import { Column, Row } from '@/components/ui/layout'
import { useIsTablet } from '@/hooks/layout/useIsTablet'

/** Side by side on a tablet, one below the other on a phone. */
export function Pair({ children }: { children: ReactNode }) {
  return useIsTablet() ? <Row>{children}</Row> : <Column>{children}</Column>
}
