import { useEffect, useEffectEvent } from 'react'

import type { Question } from '@/components/ui/confirm'
import { useIsInFront } from '@/hooks/useIsInFront'
import { showAlert } from '@/services/platform/device/alert'

interface OpenFormProps {
  title: string
  isSaving: boolean
  mayLeave: (question?: Partial<Question>) => Promise<boolean>
}

/** The forms that stand beside a list, also those behind another tab. The newest are last. */
const openForms: { isInFront: boolean; mayLeave: (fromAfar?: boolean) => Promise<boolean> }[] = []

/** Drawn by a form beside a list: what would take its place asks `mayLeave` first. */
export function OpenForm({ title, isSaving, mayLeave }: OpenFormProps) {
  const isInFront = useIsInFront()
  const ask = useEffectEvent((fromAfar = false) => {
    if (!fromAfar) return mayLeave()
    if (!isSaving) return mayLeave({ message: `What you have entered under "${title}" will be lost.` })
    showAlert('Please wait', `"${title}" is still being saved.`)
    return Promise.resolve(false)
  })
  useEffect(() => {
    const own = { isInFront, mayLeave: (fromAfar?: boolean) => ask(fromAfar) }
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
