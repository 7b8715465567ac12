import { RefreshControl } from 'react-native'

import { IconButton } from '@/components/ui/IconButton'
import { Notice } from '@/components/ui/Notice'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { useReconciliation } from '@/hooks/queries/useReconciliation'
import { handleBack } from '@/services/domain/app-functions'
import { useCurrentPlaceName, useLocations } from '@/store/useLocationStore'
import { counted } from '@/utils/counted'
import { placeNameOf } from '@/utils/location-names'

import { CheckSection } from './reconciliation/CheckSection'
import { DriftRow, DuplicateRow, formatTime, PaymentRow } from './reconciliation/rows'

export function ReconciliationScreen() {
  const { unsent, unattributed, duplicates, drift, silent, silentElsewhere, ...review } = useReconciliation()
  const { issueCount, isChecking, isClear, mayLackSales, isRefreshing, refresh } = review
  const here = useCurrentPlaceName()
  const locations = useLocations()
  const nameOf = (locationId: string | null) => {
    const place = locations.find(({ id }) => id === locationId)
    return place ? placeNameOf(place, locations) : 'Another location'
  }
  return (
    <Screen
      title="Reconciliation"
      subtitle={here ? `End-of-shift review · ${here}` : 'End-of-shift review'}
      onClose={handleBack}
      actions={<IconButton icon="refresh" label="Refresh" disabled={isRefreshing} onPress={refresh} />}
    >
      <Page refreshControl={<RefreshControl refreshing={isRefreshing} onRefresh={() => void refresh()} />}>
        {isChecking && <Notice text="Checking..." />}
        {!isChecking && !isClear && (
          <Notice
            tone="danger"
            icon="warning"
            text={`${counted(issueCount, 'issue')} require attention before closing.`}
          />
        )}
        {isClear && !mayLackSales && (
          <Notice
            tone="success"
            icon="checkmark-circle"
            text="No discrepancies found — safe to close shift."
          />
        )}
        {silent.error !== null && (
          <Notice
            tone="warning"
            text="Whether other registers were online could not be checked. They may have sales that are not here yet."
          />
        )}
        {silent.rows.map(({ id, device_name, last_seen_at }) => (
          <Notice
            key={id}
            tone="warning"
            text={`${device_name || 'A register'} has not been online since ${formatTime(last_seen_at)}. If it has sold anything since then, that is not here yet.`}
          />
        ))}
        {(unsent.rows.length > 0 || unsent.error !== null) && (
          <CheckSection
            icon="cloud-offline-outline"
            title="Unsent sales"
            subtitle="Only on this device. Keep it online, then refresh."
            check={unsent}
            renderRow={(payment) => <PaymentRow key={payment.id} {...payment} />}
          />
        )}
        <CheckSection
          icon="person-remove-outline"
          title="Unattributed sales"
          subtitle="Payments with no cashier assigned"
          check={unattributed}
          renderRow={(payment) => <PaymentRow key={payment.id} {...payment} />}
        />
        <CheckSection
          icon="documents-outline"
          title="Suspected duplicates"
          subtitle="Matching charges within 3 minutes"
          check={duplicates}
          renderRow={(pair) => <DuplicateRow key={`${pair.payment_id_a}-${pair.payment_id_b}`} {...pair} />}
        />
        <CheckSection
          icon="cube-outline"
          title="Inventory drift"
          subtitle="Cached balances vs. ledger totals"
          check={drift}
          renderRow={(stock) => <DriftRow key={stock.variation_id} {...stock} />}
        />
        {silentElsewhere.map(({ id, device_name, location_id, last_seen_at }) => (
          <Notice
            key={id}
            text={`${nameOf(location_id)}: ${device_name || 'a register'} has been offline since ${formatTime(last_seen_at)}.`}
          />
        ))}
      </Page>
    </Screen>
  )
}
