import { useEffect, useEffectEvent, useRef } from 'react'

import { confirm, type Question } from '@/components/ui/confirm'
import { useIsInFront } from '@/hooks/useIsInFront'
import { showAlert } from '@/services/platform/device/alert'

/** Longer than a request may take. What is still being saved by then may never end. */
const LONGEST_SAVE_MS = 30_000

interface OpenFormProps {
  title: string
  isSaving: boolean
  mayLeave: (question?: Partial<Question>) => Promise<boolean>
}

/** The forms that stand beside a list, also those behind another tab. The newest are last. */
const openForms: {
  isInFront: boolean
  /** With true, the question names the form: whoever is asked may not see it. */
  mayLeave: (isElsewhere?: boolean) => Promise<boolean>
}[] = []

/** Drawn by a form beside a list: what would take its place asks `mayLeave` first. */
export function OpenForm({ title, isSaving, mayLeave }: OpenFormProps) {
  const isInFront = useIsInFront()
  const savingSince = useRef(0)
  useEffect(() => void (savingSince.current = Date.now()), [isSaving])
  const ask = useEffectEvent((isElsewhere = false) => {
    if (!isElsewhere) return mayLeave()
    if (!isSaving) return mayLeave({ message: `What you have entered under "${title}" will be lost.` })
    const message = `"${title}" is still being saved.`
    if (Date.now() - savingSince.current > LONGEST_SAVE_MS)
      return confirm({
        title: 'Go on without waiting?',
        message: `${message} What you have entered may be lost.`,
        confirmText: 'Go on',
        cancelText: 'Wait',
        isDestructive: true,
      })
    showAlert('Please wait', message)
    return Promise.resolve(false)
  })
  useEffect(() => {
    const own = { isInFront, mayLeave: (isElsewhere?: boolean) => ask(isElsewhere) }
    openForms.push(own)
    return () => void openForms.splice(openForms.indexOf(own), 1)
  }, [isInFront])
  return null
}

/** For a tap in the list: does what takes the place of the form beside it, unless the form is to stay. */
export async function leaveForm(then: () => void): Promise<void> {
  const form = openForms.filter(({ isInFront }) => isInFront).at(-1)
  if (!form || (await form.mayLeave())) then()
}

/** Before what ends every screen, such as a switch to another location. False when a form is to stay. */
export async function mayLeaveAllForms(): Promise<boolean> {
  for (const form of [...openForms]) if (!(await form.mayLeave(true))) return false
  return true
}
