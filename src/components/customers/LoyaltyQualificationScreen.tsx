import { router, useLocalSearchParams } from 'expo-router'

import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Card, Row } from '@/components/ui/layout'
import { LoadFailed, Waiting } from '@/components/ui/list/QueryView'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { Footer } from '@/components/ui/screen/SideDrawer'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { SALE_SCREEN } from '@/constants/routes'
import { useLoyaltyQualification } from '@/hooks/queries/useLoyalty'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { handleBack } from '@/services/domain/app-functions'
import { type LoyaltyQualification, unqualified } from '@/services/domain/loyalty-service/qualification'

interface Embedding {
  /** Set when this is shown inside the payment-success screen. */
  onSkip?: () => void
  paymentIdOverride?: number
  amountOverride?: number
}

/** Whether the customer of a payment earned points with it, and how many. */
export function LoyaltyQualificationScreen({ onSkip, paymentIdOverride, amountOverride }: Embedding) {
  const params = useLocalSearchParams<{ paymentId?: string; amount?: string }>()
  const paymentId = paymentIdOverride ?? (Number(params.paymentId) || 0)
  const amount = amountOverride ?? (Number(params.amount) || 0)
  const query = useLoyaltyQualification(paymentId)
  const result = paymentId ? query.data : unqualified(0, 'No loyalty result available.')

  return (
    <Screen
      title="Loyalty Qualification"
      subtitle={onSkip && 'Customer qualified for loyalty'}
      onBack={onSkip ?? handleBack}
      actions={onSkip && <Button compact label="Skip" onPress={onSkip} />}
    >
      <Page>
        {result && <Result result={result} amount={amount} />}
        {!result && query.isError && <LoadFailed error={query.error} onRetry={query.refetch} />}
        {!result && !query.isError && <Waiting text="Checking loyalty qualification..." />}
      </Page>
      {!onSkip && (
        <Footer>
          <Button label="Done" onPress={() => router.dismissTo(SALE_SCREEN)} />
        </Footer>
      )}
    </Screen>
  )
}

function Result({ result, amount }: { result: LoyaltyQualification; amount: number }) {
  const money = useCurrencyFormatter()
  const facts = {
    'Points earned': result.pointsEarned,
    'Base points': result.basePoints,
    'Bonus points': result.bonusPoints,
    'Current balance': result.balanceAfter,
    'Lifetime earned': result.lifetimeEarned,
    Tier: result.tierName ?? 'No tier',
    'Purchase amount': money(amount),
  }
  return (
    <>
      <Card>
        <Row>
          {result.qualified ? (
            <StatusBadge label="Qualified" tone="success" icon="checkmark-circle" />
          ) : (
            <StatusBadge label="Not qualified" icon="information-circle" />
          )}
        </Row>
        <Label>{result.reason}</Label>
      </Card>
      <Section rows>
        {Object.entries(facts).map(([title, value]) => (
          <SettingRow key={title} title={title} value={String(value)} />
        ))}
      </Section>
    </>
  )
}
