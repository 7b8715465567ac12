import { use, useRef, useState } from 'react'

import { PasscodeOverrideModal } from '@/components/team/PasscodeOverrideModal'
import { POSCartContext } from '@/hooks/usePOSCart'
import { authorizeAddItems, type TicketRequest } from '@/services/app/cart-tickets'
import { TicketActionOverrideRequiredError } from '@/services/app/ticket-action-guard'
import { useCurrentLocation } from '@/store/useLocationStore'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'

import { SaveTicketModal } from './SaveTicketModal'
import { mayShareTable } from './taken-table'
import { useStoreTicket } from './useStoreTicket'
import { settleWhoseOrder } from './whose-order'

interface SaveTicketFlowProps {
  onClose: () => void
  /** The cart is empty by then. */
  onSaved: () => void
  onToast?: (message: string) => void
}

/** Sends the cart to a ticket, with a manager's approval where that is due. Mounted only while it is open. */
export function SaveTicketFlow({ onClose, onSaved, onToast }: SaveTicketFlowProps) {
  const cart = use(POSCartContext)!
  // The cart as the sheet shows it. A save empties the cart, and the sheet must not turn into "New ticket".
  const [shown, setShown] = useState(cart.getState)
  const isUpdating = shown.currentTicketId !== null
  const locationId = useCurrentLocation()?.id
  const printTicketsOnSave = useTicketDisplaySettingsStore((settings) => settings.printTicketsOnSave)
  const store = useStoreTicket(onToast)

  const [isLoading, setLoading] = useState(false)
  const [pendingSave, setPendingSave] = useState<TicketRequest | null>(null)
  // A ref, because the second tap of a double tap comes before the next drawing.
  const isSaving = useRef(false)
  const approval = useRef<string>(undefined)
  const settled = useRef<string>(undefined)

  /** Asks once: after a manager's approval the same save comes again. */
  async function mayGoThere(request: TicketRequest) {
    const { name, tableId } = request
    const place = tableId ?? name
    if (place === settled.current) return true
    if (!(await settleWhoseOrder(cart, request))) return false
    const { currentTicketId, originalTicketFields } = cart.getState()
    if (currentTicketId !== shown.currentTicketId) setShown(cart.getState())
    const isNewThere = tableId && tableId !== originalTicketFields?.table_id
    if (isNewThere && !(await mayShareTable(tableId, currentTicketId))) return false
    settled.current = place
    return true
  }

  async function finishSaveTicket(request: TicketRequest) {
    if (!(await mayGoThere(request))) return
    if (await store(request)) return onSaved()
    // If others have closed the ticket, the cart may hold a new order now.
    setShown(cart.getState())
  }

  async function handleSaveTicket(request: TicketRequest) {
    if (isSaving.current) return
    isSaving.current = true
    setLoading(true)
    await finishSaveTicket(request).catch((error) => {
      if (error instanceof TicketActionOverrideRequiredError) setPendingSave(request)
      else console.error('Error saving/updating ticket:', error)
    })
    isSaving.current = false
    setLoading(false)
  }

  async function validateAddItemsOverridePin(pin: string) {
    const allowed = locationId ? await authorizeAddItems(cart, locationId, pin).catch(() => null) : null
    approval.current = allowed?.eventId
    return allowed !== null
  }

  function handleAddItemsOverrideApproved() {
    setPendingSave(null)
    if (pendingSave) void handleSaveTicket({ ...pendingSave, actionAuthorizationId: approval.current })
  }

  return (
    <>
      <SaveTicketModal
        onClose={onClose}
        onSave={(request) => void handleSaveTicket(request)}
        isLoading={isLoading}
        isUpdating={isUpdating}
        initialTicketName={shown.currentTicketName ?? ''}
        initialAutoPrint={printTicketsOnSave}
        initialTableId={shown.currentTicketTableId}
      />
      <PasscodeOverrideModal
        visible={pendingSave !== null}
        title="Manager approval required"
        subtitle="Enter owner or manager passcode to change items on a billed ticket"
        invalidMessage="Enter a valid owner or manager PIN"
        validateCode={validateAddItemsOverridePin}
        onSuccess={handleAddItemsOverrideApproved}
        onClose={() => setPendingSave(null)}
      />
    </>
  )
}
