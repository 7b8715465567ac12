import type { ComponentProps, ReactNode } from 'react'

import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { handleBack } from '@/services/domain/app-functions'

/** The properties that all payment sheets share. */
export interface PaymentSheetProps {
  visible?: boolean
  /** Without the frame, for a host that draws its own. */
  contentOnly?: boolean
  /** Closes the whole payment flow; without it, closing navigates back. */
  onClose?: () => void
  /** One step back. */
  onBack?: () => void
}

type Look = Pick<ComponentProps<typeof CenteredModalSheet>, 'title' | 'subtitle' | 'size' | 'titleAlign'>

/** The frame of a payment sheet. What is in it is mounted only while it is shown, and so always starts afresh. */
export function PaymentSheet(props: PaymentSheetProps & Look & { children: ReactNode }) {
  const { visible = true, contentOnly, onClose = handleBack, onBack, children } = props
  const { title, subtitle, size, titleAlign } = props
  if (!visible) return null
  if (contentOnly) return children
  return (
    <CenteredModalSheet
      visible
      fitsContent
      {...{ title, subtitle, size, titleAlign, onClose }}
      showBackButton={Boolean(onBack)}
      onBackPress={onBack}
    >
      {children}
    </CenteredModalSheet>
  )
}
