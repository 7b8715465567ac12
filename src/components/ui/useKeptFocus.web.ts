import { useEffect } from 'react'

/** More than the questions between an item and its receipt. */
const MOST_KEPT = 20

/** What was pressed by a key, the latest last. */
let pressed: HTMLElement[] = []
let isTabbing = false
/** Beyond the page's last control lie the browser's own, and then its first one again. */
let hasTabbedOut = false

function followKey(event: KeyboardEvent): void {
  const held = document.activeElement as HTMLElement
  const hasFocus = held !== document.body
  isTabbing = event.key === 'Tab'
  if (hasFocus && (event.key === 'Enter' || event.key === ' '))
    pressed = [...pressed.filter((element) => element !== held), held].slice(-MOST_KEPT)
  if (hasFocus || !isTabbing || hasTabbedOut) return
  for (const element of [...pressed].reverse()) {
    // What is gone, hidden or beneath a modal does not take it.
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
 * A modal calls the focus back from whatever lies outside it, until the one above it has faded in: a ticket's name that is typed
 * at once would go nowhere.
 */
function leaveToNewest(event: FocusEvent): void {
  const newest = [...document.querySelectorAll('[aria-modal=true]')].at(-1)
  const hasFadedIn = newest?.getAttribute('role') === 'dialog'
  if (!hasFadedIn && event.target instanceof Node && newest?.contains(event.target)) event.stopPropagation()
}

/**
 * When what had the focus is gone, as a paid cart is, Tab goes on at the last thing pressed that is still there. By
 * itself a browser begins at the top of the page: twenty steps from the next item.
 */
export function useKeptFocus(): void {
  useEffect(() => {
    // The modals listen at the document, and would hear of it first there.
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
