import { useEffect } from 'react'

/** More than the dialogs between an item and its receipt. */
const MOST_REMEMBERED = 20

/** What was pressed by a key, the latest last. */
let pressed: HTMLElement[] = []
let isTabbing = false
/** Beyond the page's last control lie the browser's own, and then its first one again. */
let hasTabbedOut = false

function followKey(event: KeyboardEvent): void {
  const focused = document.activeElement as HTMLElement
  const hasFocus = focused !== document.body
  isTabbing = event.key === 'Tab'
  if (hasFocus && (event.key === 'Enter' || event.key === ' '))
    pressed = [...pressed.filter((element) => element !== focused), focused].slice(-MOST_REMEMBERED)
  if (hasFocus || !isTabbing || hasTabbedOut) return
  for (const element of [...pressed].reverse()) {
    // An element that is gone, hidden or beneath a modal does not take the focus.
    element.focus()
    if (document.activeElement !== element) continue
    event.preventDefault()
    return
  }
}

const followFocus = ({ type, relatedTarget }: FocusEvent): void => {
  hasTabbedOut = type === 'focusout' && isTabbing && relatedTarget === null
}

/**
 * A modal calls the focus back from whatever lies outside it, even from a newer modal that is still fading in. What
 * is typed there at once, such as a ticket's name, would be lost.
 */
function leaveToNewest(event: FocusEvent): void {
  const newest = [...document.querySelectorAll('[aria-modal=true]')].at(-1)
  const hasFadedIn = newest?.getAttribute('role') === 'dialog'
  if (!hasFadedIn && event.target instanceof Node && newest?.contains(event.target)) event.stopPropagation()
}

/**
 * When the focused element is gone, as after a payment, Tab goes on from the last thing pressed that is still there.
 * By itself a browser begins at the top of the page: twenty steps from the next item.
 */
export function useFocusMemory(): void {
  useEffect(() => {
    // On the window, because the modals listen at the document and would hear of it first there.
    window.addEventListener('focus', leaveToNewest, { capture: true })
    document.addEventListener('keydown', followKey, { capture: true })
    document.addEventListener('focusin', followFocus)
    document.addEventListener('focusout', followFocus)
    return () => {
      window.removeEventListener('focus', leaveToNewest, { capture: true })
      document.removeEventListener('keydown', followKey, { capture: true })
      document.removeEventListener('focusin', followFocus)
      document.removeEventListener('focusout', followFocus)
    }
  }, [])
}
