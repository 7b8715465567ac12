import { useState } from 'react'

import { PasscodeOverrideModal } from '@/components/team/PasscodeOverrideModal'
import { Button } from '@/components/ui/Button'
import { Segments } from '@/components/ui/form/Segments'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { Screen } from '@/components/ui/screen/Screen'
import { useSavedOrders } from '@/hooks/queries/useSavedOrders'
import { handleBack } from '@/services/domain/app-functions'
import type { Ticket, TicketStatus } from '@/types/ticket'

import { ActionsModal, type OrderAction } from './saved-orders/ActionsModal'
import { OrderDetailsModal } from './saved-orders/OrderDetailsModal'
import { OrderList } from './saved-orders/OrderList'
import { SelectOrdersScreen } from './saved-orders/SelectOrdersScreen'
import { useOrderRecall } from './saved-orders/useOrderRecall'

const STATUSES = [
  { value: 'completed', label: 'Completed' },
  { value: 'active', label: 'Active' },
] as const

type Sheet =
  { name: 'details'; order: Ticket } | { name: 'actions' } | { name: 'selection'; action: OrderAction }

export function SavedOrdersScreen() {
  const [status, setStatus] = useState<TicketStatus>('completed')
  const [sheet, setSheet] = useState<Sheet | null>(null)
  const orders = useSavedOrders(status)
  const { handleRecall, pad } = useOrderRecall(() => void orders.refetch())
  const close = () => setSheet(null)

  return (
    <Screen
      title="All orders"
      onClose={handleBack}
      actions={
        <Button compact variant="secondary" label="Actions" onPress={() => setSheet({ name: 'actions' })} />
      }
    >
      <Row padding="lg">
        <Label tone="muted">Status</Label>
        <Column fill>
          <Segments<TicketStatus> choices={STATUSES} value={status} onChange={setStatus} />
        </Column>
      </Row>
      <OrderList query={orders} status={status} onOpen={(order) => setSheet({ name: 'details', order })} />

      {sheet?.name === 'details' && (
        <OrderDetailsModal
          order={sheet.order}
          onClose={close}
          onRecall={() => {
            close()
            return handleRecall(sheet.order)
          }}
        />
      )}
      {sheet?.name === 'actions' && (
        <ActionsModal onClose={close} onSelectAction={(action) => setSheet({ name: 'selection', action })} />
      )}
      {sheet?.name === 'selection' && (
        <SelectOrdersScreen
          action={sheet.action}
          orders={(status === 'active' && orders.data) || []}
          onClose={close}
        />
      )}
      <PasscodeOverrideModal {...pad} invalidMessage="Enter a valid owner or manager PIN" />
    </Screen>
  )
}
