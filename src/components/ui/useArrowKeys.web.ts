import { useEffect } from 'react'

const STEPS: Partial<Record<string, number>> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }

function moveFocus(event: KeyboardEvent): void {
  const step = STEPS[event.key]
  const focused = document.activeElement
  const role = focused?.role
  if (!step || !focused || (role !== 'tab' && role !== 'radio')) return
  const group = focused.closest(role === 'tab' ? '[role=tablist]' : '[role=radiogroup]')
  const members = [
    ...(group?.querySelectorAll<HTMLElement>(`[role=${role}]:not([aria-disabled=true])`) ?? []),
  ]
  const next = members.at((members.indexOf(focused as HTMLElement) + step) % members.length)
  if (!next) return
  // Else the page scrolls as well.
  event.preventDefault()
  next.focus()
}

/** The arrows go from tab to tab and from choice to choice, as everywhere in a browser; Enter takes one. */
export function useArrowKeys(): void {
  useEffect(() => {
    document.addEventListener('keydown', moveFocus)
    return () => document.removeEventListener('keydown', moveFocus)
  }, [])
}
