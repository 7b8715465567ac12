import { act, fireEvent, render, screen } from '@testing-library/react-native'
import { useState } from 'react'
import { useForm } from 'react-hook-form'
import { Text } from 'react-native'
import { AnimatedInput } from './AnimatedInput'
import { FormField } from '@/components/ui/form/FormField'
import { Colors } from '@/constants/Colors'
import { Searchbar } from './spare/Searchbar'

const accent = { color: '#801cfc' }

test('the label floats while the field is in use or holds text, also with handlers of the caller', () => {
  const [onFocus, onBlur] = [jest.fn(), jest.fn()]
  const field = (value: string) => (
    <AnimatedInput label="Name" required value={value} onFocus={onFocus} onBlur={onBlur} />
  )
  render(field(''))
  const label = () => screen.getByText('Name *')
  const input = screen.getByLabelText('Name')
  expect(label()).toHaveStyle({ top: 15 })

  fireEvent(input, 'focus')
  expect(label()).toHaveStyle({ top: 6, ...accent })
  fireEvent(input, 'blur')
  expect(label()).toHaveStyle({ top: 15 })
  expect([onFocus, onBlur].map(({ mock }) => mock.calls.length)).toEqual([1, 1])

  screen.rerender(field('Chai'))
  expect(label()).toHaveStyle({ top: 6 })
})

test('an error colours the field, focused or not, and goes with its message', () => {
  const field = (error?: string) => <AnimatedInput label="Name" error={error} />
  render(field('Name is required'))
  fireEvent(screen.getByLabelText('Name'), 'focus')
  expect(screen.getByText('Name')).toHaveStyle({ color: Colors.light.danger })
  expect(screen.getByText('Name is required')).toHaveStyle({ color: Colors.light.danger })
  screen.rerender(field())
  expect(screen.queryByText('Name is required')).toBeNull()
  expect(screen.getByText('Name')).toHaveStyle(accent)
})

test('a form field shows the message of the rule that fails, until it holds', async () => {
  const submitted = jest.fn()
  function Form() {
    const { control, handleSubmit } = useForm({ defaultValues: { password: '' } })
    const rules = { required: 'Password is required', minLength: { value: 6, message: 'Too short' } }
    return (
      <>
        <FormField name="password" control={control} rules={rules} placeholder="Your password" />
        <Text onPress={() => void handleSubmit((values) => submitted(values))()}>Send</Text>
      </>
    )
  }
  render(<Form />)
  fireEvent.press(screen.getByText('Send'))
  expect(await screen.findByText('Password is required')).toBeTruthy()

  const type = (text: string) =>
    act(async () => void fireEvent.changeText(screen.getByPlaceholderText('Your password'), text))
  await type('12345')
  expect(screen.getByText('Too short')).toBeTruthy()
  await type('123456')
  expect(screen.queryByText('Too short')).toBeNull()
  await act(async () => void fireEvent.press(screen.getByText('Send')))
  expect(submitted).toHaveBeenCalledWith({ password: '123456' })
})

test('"Cancel" stays while the search bar holds text, and empties it', () => {
  const onCancel = jest.fn()
  function Search() {
    const [value, setValue] = useState('')
    return <Searchbar value={value} onChangeText={setValue} onCancel={onCancel} />
  }
  render(<Search />)
  const input = screen.getByPlaceholderText('Search')
  const cancel = () => screen.queryByRole('button', { name: 'Cancel' })
  expect(cancel()).toBeNull()

  fireEvent(input, 'focus')
  fireEvent.changeText(input, 'chai')
  fireEvent(input, 'blur')
  fireEvent.press(cancel()!)
  expect(input).toHaveDisplayValue('')
  expect(onCancel).toHaveBeenCalledTimes(1)
  expect(cancel()).toBeNull()

  fireEvent(input, 'focus')
  fireEvent(input, 'blur')
  expect(cancel()).toBeNull()
})
