import { useRef, useState } from 'react'
import { type FieldErrors, type FieldValues, useFormState, type UseFormReturn } from 'react-hook-form'
import { Keyboard } from 'react-native'

import { confirm, type Question } from '@/components/ui/confirm'
import { useIsShown } from '@/hooks/useIsShown'
import { changesBetween, type Edit } from '@/utils/changes'
import { reasonOf } from '@/utils/errors'

import { endTyping } from './ScanTarget'

/** What was changed of the record that `toRecord` makes of the form's values, since the form was opened. */
export type EditOf<Values> = <Fields extends object>(toRecord: (values: Values) => Fields) => Edit<Fields>

export interface FormFlow<Values extends FieldValues> {
  form: UseFormReturn<Values>
  /** What it throws is shown in the form, which keeps its entries. With false the form stays open without a word. */
  onSave: (values: Values, edit: EditOf<Values>) => unknown
  onClose: () => void
  /** After a save, in place of `onClose`. */
  onSaved?: () => void
  /** For forms that tell of a broken rule by an alert too. */
  onInvalid?: (errors: FieldErrors<Values>) => void
  /** Where the form's own values do not tell it. */
  hasChanges?: boolean
  /** Asked before changes are dropped. */
  discard?: Partial<Question>
}

export const DISCARD: Question = {
  title: 'Discard changes?',
  message: 'What you have entered will be lost.',
  confirmText: 'Discard',
  cancelText: 'Keep editing',
  isDestructive: true,
}

/** The words in which the catalog's forms ask before changes are dropped. */
export const UNSAVED_CHANGES: Partial<Question> = {
  title: 'Unsaved changes',
  message: 'Do you want to resume editing or discard these changes?',
  cancelText: 'Resume',
}

/** Saving once, and leaving with a question: what every form does, whatever its frame. */
export function useFormFlow<Values extends FieldValues>(flow: FormFlow<Values>) {
  const { form, onSave, onClose, onSaved = onClose, onInvalid, hasChanges, discard } = flow
  const { isDirty } = useFormState({ control: form.control })
  // A ref, because the second tap of a double tap comes before the next drawing.
  const step = useRef<'editing' | 'saving' | 'asking' | 'over'>('editing')
  const [isSaving, setSaving] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
  const isShown = useIsShown()

  async function save() {
    if (step.current !== 'editing') return
    endTyping()
    step.current = 'saving'
    setSaving(true)
    setFailure(null)
    let isSaved = false
    await form
      .handleSubmit(async (values) => {
        Keyboard.dismiss()
        const opened = form.formState.defaultValues as Values
        isSaved =
          (await onSave(values, (toRecord) => changesBetween(toRecord(opened), toRecord(values)))) !== false
      }, onInvalid)()
      .catch((error: unknown) => setFailure(reasonOf(error)))
    step.current = isSaved ? 'over' : 'editing'
    setSaving(false)
    if (isSaved && isShown()) onSaved()
  }

  /** Not during a save: its outcome is about to be shown here. */
  async function mayLeave(question?: Partial<Question>): Promise<boolean> {
    if (step.current !== 'editing') return step.current === 'over'
    if (!(hasChanges ?? isDirty)) return true
    step.current = 'asking'
    const isAgreed = await confirm({ ...DISCARD, ...discard, ...question })
    step.current = 'editing'
    return isAgreed
  }

  const close = () => void mayLeave().then((isAgreed) => isAgreed && onClose())

  return { save, close, mayLeave, isSaving, failure }
}
