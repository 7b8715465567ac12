import { useState } from 'react'

import { PasscodeOverrideModal } from '@/components/team/PasscodeOverrideModal'
import { Segments } from '@/components/ui/form/Segments'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { Screen } from '@/components/ui/screen/Screen'
import { useSavedOrders } from '@/hooks/queries/useSavedOrders'
import { handleBack } from '@/services/domain/app-functions'
import type { Ticket, TicketStatus } from '@/types/ticket'

import { useViewer } from './board/useViewer'
import { OrderDetailsModal } from './saved-orders/OrderDetailsModal'
import { OrderList } from './saved-orders/OrderList'
import { useOrderRecall } from './saved-orders/useOrderRecall'

const STATUSES = [
  { value: 'completed', label: 'Completed' },
  { value: 'active', label: 'Active' },
] as const

export function SavedOrdersScreen() {
  const [status, setStatus] = useState<TicketStatus>('completed')
  const [opened, setOpened] = useState<Ticket | null>(null)
  const orders = useSavedOrders(status, useViewer())
  const { handleRecall, pad } = useOrderRecall(() => void orders.refetch())
  const close = () => setOpened(null)

  return (
    <Screen title="All orders" onClose={handleBack}>
      <Row padding="lg">
        <Label tone="muted">Status</Label>
        <Column fill>
          <Segments<TicketStatus> choices={STATUSES} value={status} onChange={setStatus} />
        </Column>
      </Row>
      <OrderList query={orders} status={status} onOpen={setOpened} />

      {opened && (
        <OrderDetailsModal
          order={opened}
          onClose={close}
          onRecall={() => {
            close()
            return handleRecall(opened)
          }}
        />
      )}
      <PasscodeOverrideModal {...pad} />
    </Screen>
  )
}
