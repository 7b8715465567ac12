import { format } from 'date-fns/format'
import { type ComponentType, useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { Field } from '@/components/ui/form/Field'
import type { MomentDialogProps } from '@/components/ui/form/MomentDialog'
import { Label } from '@/components/ui/Label'
import { Card, Column, Row } from '@/components/ui/layout'
import { Notice } from '@/components/ui/Notice'
import { Page } from '@/components/ui/screen/Screen'
import { usePaymentModalLayout } from '@/hooks/layout/usePaymentModalLayout'
import { backendNow } from '@/services/platform/backend-clock'

import { type Bounds, findRefusal, longDate, type MomentPart, withPart } from './moments'
import { TypedMomentPrompt } from './TypedMomentPrompt'

interface DatePickerProps extends Bounds {
  initialDate?: Date
  onClose: () => void
  /** Gets only a moment within the bounds that is not later than now. */
  onConfirm: (moment: Date) => unknown
}

interface OpenPicker {
  mode: MomentPart
  latest: Date
  /** Missing where it could not be loaded, as in a browser that has lost its network. */
  Dialog?: ComponentType<MomentDialogProps>
}

async function loadPicker(mode: MomentPart, latest = backendNow()): Promise<OpenPicker> {
  try {
    return { mode, latest, Dialog: (await import('@/components/ui/form/MomentDialog')).default }
  } catch (error) {
    console.warn(`Error opening ${mode} picker:`, error)
    return { mode, latest }
  }
}

function DatePickerSheet({ initialDate, onClose, onConfirm, ...bounds }: DatePickerProps) {
  const { isTablet } = usePaymentModalLayout()
  const [selection, setSelection] = useState(() => initialDate ?? backendNow())
  const [refusal, setRefusal] = useState<string | null>(null)
  const [picker, setPicker] = useState<OpenPicker | null>(null)
  const open = async (mode: MomentPart) => setPicker(await loadPicker(mode, bounds.maxDate))
  const closePicker = () => setPicker(null)

  // One that is refused stays selected: changing its other half may bring it within the bounds.
  function select(moment: Date) {
    setSelection(moment)
    setRefusal(findRefusal(moment, bounds))
  }

  function confirm() {
    const found = findRefusal(selection, bounds)
    setRefusal(found)
    return found ?? onConfirm(selection)
  }

  const update = <Button compact={isTablet} label="Update Date" onPress={confirm} />
  const Buttons = isTablet ? Row : Column
  const change = { fill: isTablet, variant: 'secondary' } as const
  return (
    <CenteredModalSheet
      visible
      fitsContent
      size="compact"
      title={isTablet ? 'Select Transaction Date' : 'Change Date'}
      headerRightComponent={isTablet && update}
      footer={!isTablet && update}
      onClose={onClose}
    >
      <Page>
        <Notice text="Choose the date when this transaction should appear in your reports and history." />
        <Field label="Selected Date & Time:" error={refusal ?? undefined}>
          <Card gap="xs">
            <Label kind="heading" center>
              {longDate(selection)}
            </Label>
            <Label tone="muted" center>
              {format(selection, 'hh:mm a')}
            </Label>
          </Card>
        </Field>
        <Buttons>
          <Button {...change} icon="calendar-outline" label="Change Date" onPress={() => open('date')} />
          <Button {...change} icon="time-outline" label="Change Time" onPress={() => open('time')} />
        </Buttons>
        <Notice
          tone="warning"
          icon="warning-outline"
          text="This will change when the transaction appears in your reports. Use carefully for record-keeping accuracy."
        />
      </Page>
      {picker?.Dialog ? (
        <picker.Dialog
          mode={picker.mode}
          value={selection}
          earliest={bounds.minDate}
          latest={picker.latest}
          onPick={(picked) => select(withPart(selection, picker.mode, picked))}
          onClose={closePicker}
        />
      ) : (
        picker && (
          <TypedMomentPrompt
            mode={picker.mode}
            value={selection}
            bounds={bounds}
            onPick={select}
            onClose={closePicker}
          />
        )
      )}
    </CenteredModalSheet>
  )
}

/** Starts anew at every opening, and for another initial date. */
export const BackdateDatePickerModal = ({ visible, ...picker }: DatePickerProps & { visible: boolean }) =>
  visible && <DatePickerSheet key={picker.initialDate?.getTime()} {...picker} />
