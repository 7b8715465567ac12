import { act, screen, waitFor } from '@testing-library/react-native'

import { press, renderScreen } from '@test/render-screen'
import { findFocused, runOnAndroid, tap, touch } from '@test/touch'

import { Fonts } from '@/constants/Fonts'

import { useScans } from '../scans'
import { DateInput } from './DateField'

jest.unmock('react-native/Libraries/Components/ScrollView/ScrollView')
jest.unmock('react-native/Libraries/Components/TextInput/TextInput')
jest.mock(
  'react-native/Libraries/Components/TextInput/AndroidTextInputNativeComponent',
  () => require('@test/native-field').nativeField,
)

test('a day is only picked: "31/12/2026", typed as the fields write it, would be a day of 2028', async () => {
  const onChange = jest.fn()
  await renderScreen(<DateInput label="Due date" value={new Date(2026, 11, 5)} onChange={onChange} />)
  await press(/^Due date/)
  await screen.findByText('Save')
  expect(screen.queryByRole('button', { name: 'Type in date' })).toBeNull()
})

/** The calendar draws no days before it knows its size. */
function layOut() {
  const layout = { width: 400, height: 400 }
  const [sizer] = screen.UNSAFE_root.findAll(
    ({ type, props, children }) => (type as string) === 'View' && props.onLayout && children.length === 0,
  )
  act(() => sizer!.props.onLayout({ nativeEvent: { layout } }))
}

test('the calendar has the typeface of the register, and its week begins on Monday', async () => {
  await renderScreen(<DateInput label="Due date" value={new Date(2026, 11, 5)} onChange={jest.fn()} />)
  await press(/^Due date/)
  await screen.findByText('Save')
  layOut()
  const [firstDay] = await screen.findAllByText(/^[MTWFS]$/)
  expect(firstDay).toHaveTextContent('M')
  expect(firstDay).toHaveStyle({ fontFamily: Fonts.regular })
})

test.each([26, 34])(
  'on Android API %i a day takes the first tap, also where a scanner is heard',
  async (apiLevel) => {
    runOnAndroid(apiLevel)
    const onChange = jest.fn()
    function Till() {
      useScans(jest.fn(), true)
      return <DateInput label="Due date" value={new Date(2026, 11, 5)} onChange={onChange} />
    }
    await renderScreen(<Till />)
    await waitFor(() => expect(findFocused()).not.toBeNull())
    await tap(/^Due date/)
    await screen.findByText('Save')
    layOut()
    await touch(await screen.findByTestId('react-native-paper-dates-day-2026-11-24'))
    await tap('Save')
    expect(onChange.mock.calls).toEqual([[new Date(2026, 11, 24)]])
  },
)
