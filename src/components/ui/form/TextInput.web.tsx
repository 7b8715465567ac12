import type { MouseEvent, Ref } from 'react'
import { TextInput as PlainInput, type TextInputProps } from 'react-native'

const focusByScript = {
  onMouseDown(event: MouseEvent<HTMLInputElement>) {
    if (document.activeElement === event.currentTarget) return
    // Otherwise the browser places the cursor after the focus, which ends the selection.
    event.preventDefault()
    event.currentTarget.focus()
  },
}

/**
 * With `selectTextOnFocus`, selects at the focus itself. React Native for Web does it by a timer: on a busy till, the
 * first keys come before that. They are added to the old text, and the next ones replace them.
 */
export function TextInput({
  selectTextOnFocus,
  onFocus,
  ...input
}: TextInputProps & { ref?: Ref<PlainInput> }) {
  if (!selectTextOnFocus) return <PlainInput onFocus={onFocus} {...input} />
  return (
    <PlainInput
      {...input}
      {...focusByScript}
      onFocus={(event) => {
        ;(event.currentTarget as unknown as HTMLInputElement).select()
        onFocus?.(event)
      }}
    />
  )
}
