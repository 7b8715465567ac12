import { useState, type ComponentProps, type ReactElement, type ReactNode } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import type { EmptyState } from '@/components/ui/EmptyState'
import { CheckRow } from '@/components/ui/form/CheckRow'
import type { Choice } from '@/components/ui/form/choice'

import { QueryList } from './QueryList'
import type { QueryState } from './QueryView'

/** Fewer are found faster by eye. */
const SEARCH_FROM = 8

interface PickerProps<Value> {
  title: string
  subtitle?: string
  choices: readonly Choice<Value>[] | undefined
  query?: QueryState<unknown>
  empty?: ComponentProps<typeof EmptyState>
  /** With it the search is always there. */
  searchPlaceholder?: string
  /** Above the choices: a row that makes a new one. */
  header?: ReactElement
  onClose: () => void
}

interface FrameProps<Value> extends PickerProps<Value> {
  many?: boolean
  isChosen: (value: Value) => boolean
  onPress: (value: Value) => void
  footer?: ReactNode
}

const textsOf = ({ label, detail }: Choice<unknown>) => [label, detail]

function Frame<Value>({
  choices,
  query,
  empty,
  searchPlaceholder,
  header,
  many,
  isChosen,
  onPress,
  ...sheet
}: FrameProps<Value>) {
  const hasSearch = Boolean(searchPlaceholder) || (choices?.length ?? 0) >= SEARCH_FROM
  const tabletHeight = hasSearch || !choices?.length ? 640 : 160 + 64 * (choices.length + (header ? 1 : 0))
  return (
    <CenteredModalSheet visible size="compact" tabletHeight={tabletHeight} {...sheet}>
      <QueryList
        query={query}
        rows={choices}
        keyOf={({ value }) => String(value)}
        search={hasSearch ? { placeholder: searchPlaceholder, textsOf } : undefined}
        header={header}
        empty={empty ?? { title: 'Nothing to choose from' }}
        renderRow={({ value, label, detail, leading }) => (
          <CheckRow
            role={many ? 'checkbox' : 'radio'}
            title={label}
            subtitle={detail}
            leading={leading}
            isChecked={isChosen(value)}
            onPress={() => onPress(value)}
          />
        )}
      />
    </CenteredModalSheet>
  )
}

/** One of a list: a tap picks it and closes. Mounted only while it is open. */
export function PickerSheet<Value>({
  value,
  onPick,
  ...picker
}: PickerProps<Value> & { value?: Value | null; footer?: ReactNode; onPick: (value: Value) => void }) {
  const pick = (picked: Value) => {
    picker.onClose()
    onPick(picked)
  }
  return <Frame {...picker} isChosen={(other) => other === value} onPress={pick} />
}

interface ManyProps<Value> extends PickerProps<Value> {
  values: readonly Value[]
  doneLabel?: string
  /** Gets them in the order in which they were ticked. */
  onPick: (values: Value[]) => void
}

/** Several of a list: nothing changes before the button is pressed. Mounted only while it is open. */
export function MultiPickerSheet<Value>({ values, doneLabel = 'Done', onPick, ...picker }: ManyProps<Value>) {
  const [ticked, setTicked] = useState(() => new Set(values))
  const toggle = (value: Value) =>
    setTicked((previous) => {
      const next = new Set(previous)
      if (!next.delete(value)) next.add(value)
      return next
    })
  const done = () => {
    picker.onClose()
    onPick([...ticked])
  }
  return (
    <Frame
      {...picker}
      many
      isChosen={(value) => ticked.has(value)}
      onPress={toggle}
      footer={<Button label={doneLabel} onPress={done} />}
    />
  )
}
