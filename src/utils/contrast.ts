/** Enough for small text to be readable, also on a cheap screen in the sun. */
export const READABLE_CONTRAST = 4.5

const HEX_COLOR = /^#[0-9a-f]{6}$/i

const channelsOf = (color: string) => [1, 3, 5].map((at) => parseInt(color.slice(at, at + 2), 16))

function brightnessOf(color: string): number {
  const [red = 0, green = 0, blue = 0] = channelsOf(color)
    .map((channel) => channel / 255)
    .map((share) => (share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4))
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** From 1, the same colour, to 21, black on white. For six-digit colours. */
export function contrastOf(one: string, other: string): number {
  const [darker = 0, lighter = 0] = [brightnessOf(one), brightnessOf(other)].sort((a, b) => a - b)
  return (lighter + 0.05) / (darker + 0.05)
}

/** The text colour on a colour that somebody has chosen: white wherever it can be read. */
export const inkOn = (ground: string): 'white' | 'black' =>
  !HEX_COLOR.test(ground) || contrastOf('#ffffff', ground) >= READABLE_CONTRAST ? 'white' : 'black'
