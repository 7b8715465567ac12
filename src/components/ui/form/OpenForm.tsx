import { useEffect, useEffectEvent } from 'react'

import { useIsInFront } from '@/hooks/useIsInFront'

type Ask = () => boolean | Promise<boolean>

/** The forms on the screen in front that stand beside a list, the newest last. */
const openForms: Ask[] = []

/** Drawn by a form beside a list: what would take its place asks `mayLeave` first. */
export function OpenForm({ mayLeave }: { mayLeave: Ask }) {
  const isInFront = useIsInFront()
  const ask = useEffectEvent(mayLeave)
  useEffect(() => {
    if (!isInFront) return
    const own = () => ask()
    openForms.push(own)
    return () => void openForms.splice(openForms.indexOf(own), 1)
  }, [isInFront])
  return null
}

/** For a tap in the list: does what takes the place of the form beside it, unless the form is to stay. */
export async function leaveForm(then: () => void): Promise<void> {
  const ask = openForms.at(-1)
  if (!ask || (await ask())) then()
}
