import { ScrollView } from 'react-native'

import { Button } from '@/components/ui/Button'
import { DialogCard } from '@/components/ui/DialogCard'
import { Label, type Tone } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { ProgressBar } from '@/components/ui/ProgressBar'
import { Section } from '@/components/ui/screen/Section'
import { SPACE } from '@/constants/layout'
import type { RowFailure } from '@/services/domain/item-import/row-mapping'
import type { ImportResults } from '@/services/domain/item-import/store-rows'

const LISTED_FAILURES = 10

export function ImportSummary({ results, onDone }: { results: ImportResults; onDone: () => void }) {
  const { success, failed, total, failedItems, categoriesCreated, departmentsCreated } = results
  return (
    <DialogCard
      visible
      title="Import Complete"
      icon={failed ? { name: 'warning', tone: 'warning' } : { name: 'checkmark-circle', tone: 'success' }}
      onBack={onDone}
    >
      <ScrollView
        keyboardShouldPersistTaps="handled"
        style={{ marginBottom: SPACE.lg }}
        contentContainerStyle={{ gap: SPACE.md }}
      >
        <Row>
          <Figure label="Successful" count={success} tone="success" />
          <Figure label="Failed" count={failed} tone={failed ? 'danger' : 'plain'} />
          <Figure label="Total" count={total} tone="plain" />
        </Row>
        <SuccessRate percent={total && Math.round((success * 100) / total)} />
        <Created count={categoriesCreated} one="category" many="categories" />
        <Created count={departmentsCreated} one="department" many="departments" />
        {failed > 0 && <Failures failures={failedItems} />}
      </ScrollView>
      <Button label="Done" onPress={onDone} />
    </DialogCard>
  )
}

const Figure = ({ label, count, tone }: { label: string; count: number; tone: Tone }) => (
  <Column fill gap={0} accessible accessibilityLabel={`${count} ${label}`}>
    <Label kind="title" tone={tone} center figure>
      {count}
    </Label>
    <Label kind="caption" tone="muted" center>
      {label}
    </Label>
  </Column>
)

function SuccessRate({ percent }: { percent: number }) {
  const tone = percent === 100 ? 'success' : percent >= 50 ? 'warning' : 'danger'
  return (
    <Column gap="xs">
      <Row between>
        <Label>Success Rate</Label>
        <Label kind="strong" figure>{`${percent}%`}</Label>
      </Row>
      <ProgressBar label="Success Rate" share={percent / 100} tone={tone} />
    </Column>
  )
}

const Created = ({ count, one, many }: { count: number; one: string; many: string }) =>
  count > 0 && <Label tone="muted">{`${count} new ${count === 1 ? one : many} created`}</Label>

function Failures({ failures }: { failures: RowFailure[] }) {
  const more = failures.length - LISTED_FAILURES
  return (
    <Section title={`Failed Items (${failures.length})`}>
      {failures.slice(0, LISTED_FAILURES).map(({ name, reason }, index) => (
        <Column key={index} gap={0}>
          <Label numberOfLines={1}>{name}</Label>
          <Label kind="caption" tone="danger" numberOfLines={1}>
            {reason}
          </Label>
        </Column>
      ))}
      {more > 0 && <Label kind="caption" tone="muted">{`+${more} more failed items`}</Label>}
    </Section>
  )
}
