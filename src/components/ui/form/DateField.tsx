import { format } from 'date-fns/format'
import { lazy, Suspense, useState } from 'react'
import type { FieldValues } from 'react-hook-form'

import { backendNow } from '@/services/platform/backend-clock'

import { type Binding, useBinding } from './binding'
import { type FieldProps, PressField } from './Field'
import type { MomentDialogProps } from './MomentDialog'

const MomentDialog = lazy(() => import('./MomentDialog'))

const PATTERNS = { date: 'MMM d, yyyy', time: 'h:mm a' }

interface MomentProps extends FieldProps, Partial<Pick<MomentDialogProps, 'mode' | 'earliest' | 'latest'>> {
  placeholder?: string
  /** How the moment is written, as date-fns reads it. */
  pattern?: string
}

/** A day or a time of day outside a form; `DateField` ties it to one. */
export function DateInput({
  value,
  onChange,
  mode = 'date',
  pattern = PATTERNS[mode],
  earliest,
  latest,
  ...field
}: MomentProps & { value: Date | null; onChange: (moment: Date) => void }) {
  const [openedAt, setOpenedAt] = useState<Date | null>(null)
  return (
    <>
      <PressField
        {...field}
        text={value && format(value, pattern)}
        icon={mode === 'date' ? 'calendar-outline' : 'time-outline'}
        onPress={() => setOpenedAt(value ?? backendNow())}
      />
      {openedAt && (
        <Suspense>
          <MomentDialog
            mode={mode}
            value={openedAt}
            label={field.label}
            earliest={earliest}
            latest={latest}
            onPick={onChange}
            onClose={() => setOpenedAt(null)}
          />
        </Suspense>
      )}
    </>
  )
}

/** The form holds a `Date` or null. */
export function DateField<Values extends FieldValues>({
  control,
  name,
  rules,
  ...input
}: Binding<Values> & MomentProps) {
  const { value, error, onChange } = useBinding({ control, name, rules })
  return <DateInput {...input} value={value} error={error} onChange={onChange} />
}
