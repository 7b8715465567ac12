import { press, renderScreen } from '@test/render-screen'
import { screen } from '@testing-library/react-native'

import { Colors } from '@/constants/Colors'
import { kvStorage } from '@/services/platform/kv-storage'

import { DisplaySettings } from './DisplaySettings'

test('the dark theme applies at once and is stored, until the device decides again', async () => {
  await renderScreen(<DisplaySettings />)
  expect(screen.getByRole('radio', { name: /^Auto/ })).toBeChecked()

  await press(/^Dark/, 'radio')
  expect(screen.getByRole('radio', { name: /^Dark/ })).toBeChecked()
  expect(screen.getByText('Appearance')).toHaveStyle({ color: Colors.dark.text })
  expect(kvStorage.getString('themeMode')).toBe('dark')

  await press(/^Auto/, 'radio')
  expect(screen.getByText('Appearance')).toHaveStyle({ color: Colors.light.text })
  expect(kvStorage.getString('themeMode')).toBeUndefined()
})
