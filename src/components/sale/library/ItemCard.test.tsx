import { screen } from '@testing-library/react-native'
import { LinearGradient } from 'expo-linear-gradient'

import { anItem } from '@test/catalog'
import { renderScreen } from '@test/render-screen'

import { contrastOf, READABLE_CONTRAST } from '@/utils/contrast'

import { ItemCard } from './ItemCard'

/** Of the shade: from the letters of a name's first line, if it has two, to the lower edge. */
const TEXT_HEIGHT = 71

test('a long name is read on a white picture', async () => {
  const item = anItem({ name: 'Tonic water with lime and ice', image_url: 'https://example.com/white.png' })
  await renderScreen(<ItemCard item={item} price="2,500" isSoldOut={false} onPress={jest.fn()} />)
  const { colors, locations, style } = screen.UNSAFE_getByType(LinearGradient).props
  const { paddingTop } = style as { paddingTop: number }
  const top = (paddingTop + 4) / (paddingTop + 4 + TEXT_HEIGHT)
  // It only deepens, so the last stop above the letters is the lightest ground that they can have.
  const shade = String(colors[(locations as number[]).findLastIndex((stop) => stop <= top)])
  const [red, green, blue, opacity] = [1, 3, 5, 7].map((at) => parseInt(shade.slice(at, at + 2), 16) / 255)
  const ground = [red, green, blue].map((channel) =>
    Math.round(255 * (1 - opacity! * (1 - channel!)))
      .toString(16)
      .padStart(2, '0'),
  )
  expect(contrastOf('#ffffff', `#${ground.join('')}`)).toBeGreaterThan(READABLE_CONTRAST)
})
