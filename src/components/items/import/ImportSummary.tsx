import { ScrollView } from 'react-native'

import { Button } from '@/components/ui/Button'
import { DialogCard } from '@/components/ui/DialogCard'
import { Label, type Tone } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { Notice } from '@/components/ui/Notice'
import { ProgressBar } from '@/components/ui/ProgressBar'
import { Section } from '@/components/ui/screen/Section'
import { SPACE } from '@/constants/layout'
import type { ImportResults } from '@/services/domain/item-import/store-rows'

import { MissingStock } from './MissingStock'

const LISTED_ROWS = 10

export function ImportSummary({ results, onDone }: { results: ImportResults; onDone: () => void }) {
  const { success, failed, total, failedItems, existingItems, withoutStock } = results
  // A price list that changes no price has not succeeded, and an import that goes on where it was cut off has not failed.
  const isAllNew = existingItems.length === 0
  return (
    <DialogCard
      visible
      title="Import Complete"
      icon={
        failed
          ? { name: 'warning', tone: 'warning' }
          : isAllNew
            ? { name: 'checkmark-circle', tone: 'success' }
            : { name: 'information-circle', tone: 'primary' }
      }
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
        {isAllNew && <SuccessRate percent={Math.round((success * 100) / total)} />}
        <Created count={results.categoriesCreated} one="category" many="categories" />
        <Created count={results.departmentsCreated} one="department" many="departments" />
        {results.notes.map((text) => (
          <Notice key={text} tone="warning" text={text} />
        ))}
        {withoutStock > 0 && <MissingStock count={withoutStock} />}
        <Rows title="Failed Items" more="more failed items" rows={failedItems} />
        <Rows
          title="Already in the catalog, left as they are"
          more="more"
          rows={existingItems.map((name) => ({ name }))}
        />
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

interface RowsProps {
  title: string
  /** What the rows that are not listed are called. */
  more: string
  rows: { name: string; reason?: string }[]
}

function Rows({ title, more, rows }: RowsProps) {
  const rest = rows.length - LISTED_ROWS
  if (rows.length === 0) return null
  return (
    <Section title={`${title} (${rows.length})`}>
      {rows.slice(0, LISTED_ROWS).map(({ name, reason }, index) => (
        <Column key={index} gap={0}>
          <Label numberOfLines={1}>{name}</Label>
          {reason && (
            <Label kind="caption" tone="danger" numberOfLines={1}>
              {reason}
            </Label>
          )}
        </Column>
      ))}
      {rest > 0 && <Label kind="caption" tone="muted">{`+${rest} ${more}`}</Label>}
    </Section>
  )
}
