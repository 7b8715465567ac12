import { BRAND_ACCENT, Colors, type Palette, type PaletteColor } from '@/constants/Colors'

import { contrastOf, inkOn, READABLE_CONTRAST } from './contrast'

const SURFACES = [
  'background',
  'backgroundSecondary',
  'modalSurface',
  'modalMutedSurface',
  'inputBackground',
] as const
const TONES = ['text', 'mutedText', 'primaryText', 'danger', 'success', 'warning'] as const

/** As `${color}1f` lies over the surface: badges, initials, the button that deletes. */
function tint(color: string, surface: string): string {
  const mixed = [1, 3, 5].map((at) => {
    const [over = 0, under = 0] = [color, surface].map((one) => parseInt(one.slice(at, at + 2), 16))
    return Math.round(under + ((over - under) * 0x1f) / 0xff)
  })
  return `#${mixed.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`
}

const pairsOf = (palette: Palette) => [
  { pair: 'a button', ratio: contrastOf(palette.onPrimary, palette.primary) },
  { pair: 'a button that destroys', ratio: contrastOf(palette[inkOn(palette.error)], palette.error) },
  { pair: 'a chosen category', ratio: contrastOf(palette.white, BRAND_ACCENT) },
  ...TONES.flatMap((tone: PaletteColor) =>
    SURFACES.flatMap((surface) => {
      const [ink, ground] = [palette[tone], palette[surface]]
      return [
        { pair: `${tone} on ${surface}`, ratio: contrastOf(ink, ground) },
        { pair: `${tone} on its own tint over ${surface}`, ratio: contrastOf(ink, tint(ink, ground)) },
      ]
    }),
  ),
]

test.each(['light', 'dark'] as const)('every text of the %s theme can be read', (mode) => {
  expect(pairsOf(Colors[mode]).filter(({ ratio }) => ratio < READABLE_CONTRAST)).toEqual([])
})

test.each([
  { ground: '#FFA337', ink: 'black', why: 'white on amber is 2.0 : 1' },
  { ground: '#9B0027', ink: 'white', why: 'dark red' },
  { ground: '#D9D9D9', ink: 'black', why: 'the grey of most tiles' },
  { ground: 'tomato', ink: 'white', why: 'what another program has stored may be no six-digit colour' },
])('initials on $ground are $ink: $why', ({ ground, ink }) => {
  expect(inkOn(ground)).toBe(ink)
})
