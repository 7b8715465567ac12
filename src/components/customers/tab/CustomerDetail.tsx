import { Avatar } from '@/components/ui/Avatar'
import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import { Page } from '@/components/ui/screen/Screen'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { useCustomerActivity } from '@/hooks/queries/useCustomers'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { Customer } from '@/services/domain/customer-service/records'
import { isSuccessfulPayment } from '@/services/domain/reports/values'

import { getCustomerFullName, getCustomerInitials, methodNameOf } from '../customer-texts'
import { PurchaseList } from '../PurchaseList'

interface CustomerDetailProps {
  customer: Customer
  online: boolean
  onEdit: () => unknown
  onBack: () => void
}

const UNKNOWN = '—'

export function CustomerDetail({ customer, online, onEdit, onBack }: CustomerDetailProps) {
  const isTablet = useIsTablet()
  const money = useCurrencyFormatter()
  const query = useCustomerActivity(customer.id, online, customer.total_spent)
  const activity = query.data
  const name = getCustomerFullName(customer)

  return (
    <>
      {!isTablet && <ScreenHeader title="All Customers" onBack={onBack} />}
      <Page>
        <Row wrap>
          <Avatar square size={56} name={name} initials={getCustomerInitials(customer)} />
          <Label accessibilityRole="header" kind="title" fill style={{ minWidth: 200 }}>
            {name}
          </Label>
          <Button compact variant="secondary" icon="pencil" label="Edit Customer" onPress={onEdit} />
        </Row>
        <Section rows>
          {customer.phone_number ? <SettingRow icon="call-outline" title={customer.phone_number} /> : null}
          {customer.email ? <SettingRow icon="mail-outline" title={customer.email} /> : null}
          <SettingRow
            icon="calendar-outline"
            title={`Created ${new Date(customer.created_at).toLocaleDateString()}`}
          />
        </Section>
        <Section title="Overview" rows>
          <SettingRow title="Visits" value={String(activity?.totalVisits ?? customer.total_visits)} />
          <SettingRow title="Total Spent" value={money(activity?.totalSpent ?? customer.total_spent)} />
          <SettingRow title="Points" value={activity && online ? String(activity.loyaltyPoints) : UNKNOWN} />
          <SettingRow title="Purchases" value={String(activity?.purchaseCount ?? UNKNOWN)} />
          {activity?.loyaltyTierName ? (
            <SettingRow icon="ribbon-outline" title={`Tier: ${activity.loyaltyTierName}`} />
          ) : null}
        </Section>
        <PurchaseList
          title="Recent purchases"
          query={query}
          none={online ? 'No purchase history yet.' : 'No purchases are stored on this device.'}
          limit={6}
          describe={(purchase) => {
            const text = `${methodNameOf(purchase)} · ${purchase.item_count} items`
            // Without its status, a failed or doubled payment would pass for a purchase.
            return isSuccessfulPayment(purchase) ? text : `${text} · ${purchase.payment_status}`
          }}
          formatAmount={money}
        />
      </Page>
    </>
  )
}
