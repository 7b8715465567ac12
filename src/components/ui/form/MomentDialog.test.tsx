import { screen } from '@testing-library/react-native'

import { press, renderScreen } from '@test/render-screen'

import { DateInput } from './DateField'

test('a day is only picked: "31/12/2026", typed as the fields write it, would be a day of 2028', async () => {
  const onChange = jest.fn()
  await renderScreen(<DateInput label="Due date" value={new Date(2026, 11, 5)} onChange={onChange} />)
  await press(/^Due date/)
  await screen.findByText('Save')
  expect(screen.queryByRole('button', { name: 'Type in date' })).toBeNull()
})
