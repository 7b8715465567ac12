import { useState } from 'react'

/** A field that is checked when it is left, and after an error at every key. */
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
