/*
 * Loads one discount and then swaps the loader for the edit form. The loader waits for a read that
 * ends after it was mounted, so a cached record is not used to fill the form. A read that fails
 * ends in an alert and closes the modal. As a route the loader is drawn as a screen, otherwise as
 * a sheet.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { EmptyState } from '@/components/ui/EmptyState'
import { Waiting } from '@/components/ui/list/QueryView'
import { Screen } from '@/components/ui/screen/Screen'
import { useDiscountDetails } from '@/hooks/queries/useDiscounts'
import { showAlert } from '@/services/platform/device/alert'
import type { Discount } from '@/types/catalog'
import { reasonOf } from '@/utils/errors'

import { EditDiscountForm } from './form/EditDiscountForm'

interface EditDiscountModalProps {
  discountId: string
  /** As a screen of its own, which is left without a question and confirms a change by an alert. */
  isRoute?: boolean
  onClose: () => void
}

/** Mounted only while it is open. The form is filled once, from a fresh read: no refetch changes or closes it. */
export function EditDiscountModal({ discountId, ...frame }: EditDiscountModalProps) {
  // Set once by the loader, which is thereby unmounted: later reads no longer reach the form.
  const [discount, setDiscount] = useState<Discount | null>(null)
  if (discount) return <EditDiscountForm discount={discount} {...frame} />
  return <DiscountLoader discountId={discountId} onLoaded={setDiscount} {...frame} />
}

function DiscountLoader({
  discountId,
  isRoute,
  onLoaded,
  onClose,
}: EditDiscountModalProps & { onLoaded: (discount: Discount) => void }) {
  const { data, error, isFetchedAfterMount } = useDiscountDetails(discountId)
  // An empty id counts as over at once, as there is nothing to wait for.
  const isOver = !discountId || isFetchedAfterMount

  // An effect event sees the latest data and error without being a dependency, so a later refetch
  // does not run it again.
  const goOn = useEffectEvent(() => {
    const leave = (message: string) => {
      showAlert('Error', message)
      onClose()
    }
    // The error is asked before the data: a failed read may still come with an older cached
    // record, which must not fill the form. A sheet without error or data stays open and shows the
    // empty state.
    if (!discountId) leave('Discount ID not found.')
    else if (error) leave(reasonOf(error, 'Failed to load discount data.'))
    else if (data) onLoaded(data)
    else if (isRoute) leave('Discount not found')
  })
  useEffect(() => {
    if (isOver) goOn()
  }, [isOver])

  const header = { title: 'Edit Discount', onClose }
  const body =
    isOver && !data ? (
      <EmptyState iconName="pricetag-outline" title="Discount not found." />
    ) : (
      <Waiting text="Loading discount..." />
    )
  if (isRoute) return <Screen {...header}>{body}</Screen>
  return (
    <CenteredModalSheet visible fitsContent size="compact" {...header}>
      {body}
    </CenteredModalSheet>
  )
}
