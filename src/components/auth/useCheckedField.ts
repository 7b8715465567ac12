import { useState } from 'react'

/** A field whose `check` speaks up when it is left, and from then on while it is being mended. */
export function useCheckedField(check: (text: string) => string, initialValue = '') {
  const [value, setValue] = useState(initialValue)
  const [error, setError] = useState('')

  const validate = () => {
    const message = check(value)
    setError(message)
    return !message
  }
  const onChangeText = (text: string) => {
    setValue(text)
    if (error) setError(check(text))
  }

  return { value, setValue, setError, validate, inputProps: { value, error, onChangeText, onBlur: validate } }
}
