import type { ReactNode } from 'react'

import { Page } from '@/components/ui/screen/Screen'
import { useIsInFront } from '@/hooks/useIsInFront'

import { PaymentSheet } from '@/components/payments/PaymentSheet'

/** A route that is a sheet. A sheet lies above all routes, so it gives way while the next one is open. */
export function RouteSheet({ title, children }: { title: string; children: ReactNode }) {
  return (
    <PaymentSheet visible={useIsInFront()} title={title}>
      <Page>{children}</Page>
    </PaymentSheet>
  )
}
