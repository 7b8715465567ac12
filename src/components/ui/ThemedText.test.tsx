import { render, screen } from '@testing-library/react-native'
import { store } from '@/store/app-state'
import { ThemedText } from './ThemedText'
import { ThemedView } from './ThemedView'
import { ErrorText, LinkText } from './spare/Typography'

const red = '#ff0000'

test.each([
  {
    why: 'an override for one mode only',
    mode: 'dark',
    element: <ThemedText darkColor={red} />,
    style: { color: red },
  },
  {
    why: 'the other mode',
    mode: 'light',
    element: <ThemedText darkColor={red} />,
    style: { color: '#000000' },
  },
  {
    why: 'the caller’s style wins',
    mode: 'dark',
    element: <ThemedText lightColor="#00ff00" darkColor="#00ff00" style={{ color: red }} />,
    style: { color: red },
  },
  {
    why: 'a link has no colour of its own',
    mode: 'dark',
    element: <ThemedText type="link" />,
    style: { color: '#ffffff' },
  },
  {
    why: 'an error looks the same in the dark',
    mode: 'dark',
    element: <ErrorText />,
    style: { color: '#FF3B30' },
  },
  {
    why: 'a typographic link is readable in the dark',
    mode: 'dark',
    element: <LinkText />,
    style: { color: '#007AFF' },
  },
  {
    why: 'a view without a dark override',
    mode: 'dark',
    element: <ThemedView lightColor={red} />,
    style: { backgroundColor: '#121212' },
  },
])('colours: $why', ({ mode, element, style }) => {
  store.getState().setThemeMode(mode)
  render(element)
  expect(screen.root).toHaveStyle(style)
})
