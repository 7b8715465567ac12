import { FONT_SIZE, ICON_SIZE, MARGIN, moderateScale, PADDING, ScreenWidth } from './layout'

test('a window twice as wide as the design doubles spacing, and grows text by half', () => {
  expect(ScreenWidth).toBe(750)
  expect([PADDING.md, MARGIN.lg, ICON_SIZE.xs]).toEqual([32, 16, 32])
  expect([FONT_SIZE.md, ICON_SIZE.xxxs]).toEqual([21, 12])
})

test('text sizes end on whole physical pixels', () => {
  // Two pixels to the unit: 14.2 + 7.1 = 21.3 lies nearest to 21.5.
  expect(moderateScale(14.2)).toBe(21.5)
})
