import { act, renderHook } from '@testing-library/react-native'
import { Appearance } from 'react-native'
import { store } from '@/store/app-state'
import { useTheme } from './useTheme'
import { useThemeColor } from './useThemeColor'

/** The device's appearance, with the listeners that the app has at the moment. */
function fakeAppearance() {
  const listeners = new Set<Parameters<typeof Appearance.addChangeListener>[0]>()
  const scheme = jest.spyOn(Appearance, 'getColorScheme').mockReturnValue('light')
  jest.spyOn(Appearance, 'addChangeListener').mockImplementation((listener) => {
    listeners.add(listener)
    return { remove: () => void listeners.delete(listener) } as ReturnType<
      typeof Appearance.addChangeListener
    >
  })
  return {
    listeners,
    change(colorScheme: 'light' | 'dark') {
      scheme.mockReturnValue(colorScheme)
      listeners.forEach((listener) => listener({ colorScheme }))
    },
  }
}

test('the system mode follows the device while a screen is open; a chosen mode does not', async () => {
  const device = fakeAppearance()
  const { result, unmount } = renderHook(() => ({
    ...useTheme(),
    text: useThemeColor({ light: '#123456' }, 'text'),
  }))
  await act(async () => undefined)
  expect(result.current).toMatchObject({ mode: 'light', text: '#123456', theme: { dark: false } })

  act(() => device.change('dark'))
  expect(result.current).toMatchObject({ mode: 'dark', text: '#ffffff', theme: { dark: true } })

  await act(async () => store.getState().setThemeMode('light'))
  act(() => device.change('dark'))
  expect(result.current).toMatchObject({ selectedMode: 'light', mode: 'light' })

  unmount()
  expect(device.listeners.size).toBe(0)
})
