import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { EmptyState } from '@/components/ui/EmptyState'
import type { Ticket } from '@/types/ticket'

import { ORDER_ACTIONS, type OrderAction } from './ActionsModal'

interface SelectOrdersScreenProps {
  action: OrderAction
  orders: readonly Ticket[]
  onClose: () => void
}

/** No order can be selected here, and no action is carried out. */
export const SelectOrdersScreen = ({ action, orders, onClose }: SelectOrdersScreenProps) => (
  <CenteredModalSheet
    visible
    fitsContent
    showBackButton
    size="compact"
    title="Select orders"
    subtitle={ORDER_ACTIONS[action]}
    onClose={onClose}
  >
    {orders.length > 0 ? (
      <EmptyState title="Orders list would go here" />
    ) : (
      <EmptyState
        title="There are no active orders that match your criteria."
        subtitle="Try selecting different filters or check another tab to find what you're looking for."
      />
    )}
  </CenteredModalSheet>
)
