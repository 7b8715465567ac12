import { screen } from '@testing-library/react-native'
import { renderRouter } from 'expo-router/testing-library'
import { Text } from 'react-native'
import { Container } from './Container'

const Screen = () => (
  <Container>
    <Text>Screen</Text>
  </Container>
)
const Full = () => (
  <Container noBottomPadding>
    <Text>Screen</Text>
  </Container>
)

const routes = {
  '(no-auth)/sign-in': Screen,
  '(auth)/(tabs)/settings/index': Screen,
  '(auth)/(tabs)/full': Full,
  '(auth)/(tabs)/hardware/printers': Screen,
  '(auth)/(modals)/discount': Screen,
  '(auth)/complete-profile': Screen,
  'callback/verify': Screen,
}

test.each([
  { url: '/settings', room: 90 },
  { url: '/full', room: undefined },
  { url: '/sign-in', room: undefined },
  { url: '/discount', room: undefined },
  { url: '/hardware/printers', room: undefined },
  { url: '/complete-profile', room: undefined },
  { url: '/callback/verify', room: undefined },
])('room for the tab bar at $url: $room', ({ url, room }) => {
  renderRouter(routes, { initialUrl: url })
  expect(screen.getByText('Screen').parent?.parent).toHaveStyle({ paddingBottom: room })
})
