import { Dimensions, PixelRatio } from 'react-native'

const DESIGN_WIDTH = 375

type Step = 'xxxs' | 'xxs' | 'xs' | 'sm' | 'md' | 'lg' | 'xl' | 'xxl' | 'xxxl'
type Ladder = Record<Step, number>

// Read once. The sizes do not follow a rotation or a resized browser window.
export const { width: ScreenWidth, height: ScreenHeight } = Dimensions.get('window')

export const scale = (size: number) => (ScreenWidth / DESIGN_WIDTH) * size

/** Grows half as fast as `scale`. The result is a whole number of physical pixels. */
export const moderateScale = (size: number) =>
  PixelRatio.roundToNearestPixel(size + (scale(size) - size) * 0.5)

function scaled<Sizes extends Ladder>(sizes: Sizes, by = scale) {
  return Object.fromEntries(Object.entries(sizes).map(([step, size]) => [step, by(size)])) as Record<
    keyof Sizes,
    number
  >
}

export const PADDING = scaled({
  xxxs: 1,
  xxs: 2,
  xs: 4,
  sm: 8,
  md: 16,
  lg: 24,
  xl: 32,
  xxl: 40,
  xxxl: 48,
})

/** Not the same steps as `PADDING`: `md` is 4 here and 16 there. */
export const MARGIN = scaled({
  xxxs: 0.25,
  xxs: 0.5,
  xs: 1,
  sm: 2,
  md: 4,
  lg: 8,
  xl: 16,
  xxl: 24,
  xxxl: 32,
})

export const LOGO_SIZE = scaled({
  xxxs: 16,
  xxs: 24,
  xs: 32,
  sm: 40,
  md: 56,
  lg: 60,
  xl: 72,
  xxl: 96,
  xxxl: 128,
})

const controlSize = scaled({
  xxxs: 10,
  xxs: 16,
  xs: 32,
  sm: 40,
  md: 56,
  lg: 80,
  xl: 96,
  xxl: 128,
  xxxl: 160,
})
export const BUTTON_HEIGHT = controlSize
export const BUTTON_WIDTH = controlSize
export const INPUT_HEIGHT = controlSize

export const BORDER_RADIUS = scaled({
  xxxs: 2,
  xxs: 4,
  xs: 8,
  sm: 16,
  md: 24,
  lg: 32,
  xl: 40,
  xxl: 48,
  xxxl: 56,
  rounded: 999,
})

export const BORDER_WIDTH = scaled({
  xxxs: 0.25,
  xxs: 0.5,
  xs: 1,
  sm: 2,
  md: 3,
  lg: 4,
  xl: 5,
  xxl: 6,
  xxxl: 7,
})

export const FONT_SIZE = scaled(
  {
    xxxs: 6,
    xxs: 8,
    xs: 10,
    sm: 12,
    md: 14,
    lg: 16,
    xl: 20,
    xxl: 24,
    xxxl: 32,
  },
  moderateScale,
)

export const ICON_SIZE = {
  ...scaled({
    xxxs: 8,
    xxs: 10,
    xs: 16,
    sm: 24,
    md: 32,
    lg: 40,
    xl: 48,
    xxl: 56,
    xxxl: 64,
  }),
  xxxs: moderateScale(8),
}

export const AVATAR_SIZE = scaled({
  xxxs: 16,
  xxs: 32,
  xs: 40,
  sm: 56,
  md: 64,
  lg: 80,
  xl: 96,
  xxl: 128,
  xxxl: 160,
  rounded: 999,
})

// The sizes above grow with the window, up to three times on a tablet. Lists and forms use the ones below, which are
// the same everywhere: a wider window shows more, not larger things.

export const SPACE = { xs: 4, sm: 8, md: 12, lg: 16, xl: 24, xxl: 32 }

export const RADIUS = { sm: 8, md: 12, lg: 16, round: 999 }

/** The least width and height of anything that is tapped. */
export const TOUCH_SIZE = 44

export const Z_INDEX = { hide: -999, zero: 0, one: 1, top: 999 }

export const FLEX = { hide: 0, one: 1 }

/** Milliseconds. */
export const ANIMATION_DURATION = {
  D1: 100,
  D2: 200,
  D3: 300,
  D4: 400,
  D5: 500,
  D6: 600,
  D7: 700,
  D8: 800,
  D9: 900,
  D10: 1000,
  D11: 1100,
  D12: 1200,
  D13: 1300,
  D14: 1400,
  D15: 1500,
  D20: 2000,
  D30: 3000,
  D40: 4000,
  D50: 5000,
}

/** Lato has no medium and no semi-bold. The nearest weight takes their place. */
export const FONT = {
  sm: 'Lato-Regular',
  regular: 'Lato-Regular',
  light: 'Lato-Light',
  medium: 'Lato-Regular',
  semibold: 'Lato-Bold',
  bold: 'Lato-Bold',
  extrabold: 'Lato-Black',
  black: 'Lato-Black',
  thin: 'Lato-Thin',
  extralight: 'Lato-Light',
  italic: 'Lato-Italic',
  spacemono: 'SpaceMono-Regular',
  coinbase: 'Coinbase-Reg',
}
