import type { MouseEvent } from 'react'

type InputClick = MouseEvent<HTMLInputElement>

let hadFocus = false

/**
 * React Native's own way selects with a timer. On a till that is busy at the click, the first keys come before it: they
 * are added to the old text, or typed over by the next ones.
 */
export const selectAtFocus = {
  onMouseDown({ currentTarget }: InputClick) {
    hadFocus = document.activeElement === currentTarget
  },
  onClick({ currentTarget }: InputClick) {
    if (!hadFocus) currentTarget.select()
  },
}
