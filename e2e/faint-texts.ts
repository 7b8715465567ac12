import type { Page } from '@playwright/test'

import { contrastOf, READABLE_CONTRAST } from '../src/utils/contrast'

/** Letters of 24 px, or bold ones of 18.66 px, are read with less. */
const READABLE_WHEN_LARGE = 3

interface ShownText {
  text: string
  ink: string
  ground: string
  isLarge: boolean
}

/** Each text in the window, with its colour and the one behind it as they are on the screen. Runs in the page. */
function listTexts(): ShownText[] {
  type Color = [red: number, green: number, blue: number, opacity: number]
  const read = (color: string): Color => {
    const [red = 0, green = 0, blue = 0, opacity = 1] = (color.match(/[\d.]+/g) ?? []).map(Number)
    return [red, green, blue, opacity]
  }
  const over = ([red, green, blue, opacity]: Color, under: Color): Color => {
    const mix = (top: number, bottom: number) => top * opacity + bottom * (1 - opacity)
    return [mix(red, under[0]), mix(green, under[1]), mix(blue, under[2]), 1]
  }
  const toHex = (color: Color) =>
    `#${color
      .slice(0, 3)
      .map((channel) => Math.round(channel).toString(16).padStart(2, '0'))
      .join('')}`
  // What is switched off, or on its way in or out.
  const isFaded = (element: Element | null): boolean =>
    element !== null && (getComputedStyle(element).opacity !== '1' || isFaded(element.parentElement))

  /** Null where a picture lies behind it, or something above it. */
  function findGround(element: Element): Color | null {
    const { left, top, width, height } = element.getBoundingClientRect()
    const stack = document.elementsFromPoint(left + width / 2, top + height / 2)
    const place = stack.indexOf(element)
    const isCovered = stack
      .slice(0, place)
      .some((above) => read(getComputedStyle(above).backgroundColor)[3] > 0)
    if (place < 0 || isCovered) return null
    const layers: Color[] = []
    for (const layer of stack.slice(place)) {
      const { backgroundColor, backgroundImage } = getComputedStyle(layer)
      if (backgroundImage !== 'none' || layer.matches('img, svg, svg *, video, canvas')) return null
      layers.push(read(backgroundColor))
      if (layers.at(-1)![3] === 1) break
    }
    return layers.reduceRight((under, layer) => over(layer, under), [255, 255, 255, 1] as Color)
  }

  // Without this, elements that take no taps would not be found by their place.
  const reachable = document.head.appendChild(document.createElement('style'))
  reachable.textContent = '* { pointer-events: auto !important }'
  const texts = [...document.querySelectorAll('*')].flatMap((element) => {
    const isField = element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement
    const own = [...element.childNodes].filter((node) => node.nodeType === Node.TEXT_NODE)
    const text = isField ? element.value || element.placeholder : own.map((node) => node.textContent).join('')
    // Icons are letters of a font of their own.
    if (!/[\p{L}\p{N}]/u.test(text) || isFaded(element)) return []
    const ground = findGround(element)
    if (!ground) return []
    const style = getComputedStyle(element, isField && !element.value ? '::placeholder' : null)
    const size = parseFloat(style.fontSize)
    const isBold = Number(style.fontWeight) >= 700 || /bold/i.test(style.fontFamily)
    const isLarge = size >= 24 || (isBold && size >= 18.66)
    return [{ text, ink: toHex(over(read(style.color), ground)), ground: toHex(ground), isLarge }]
  })
  reachable.remove()
  return texts
}

/** What few people can read, on a cheap screen in the sun nobody. */
export async function listFaintTexts(page: Page): Promise<string[]> {
  const texts = await page.evaluate(listTexts)
  return texts
    .map((shown) => ({ ...shown, ratio: contrastOf(shown.ink, shown.ground) }))
    .filter(({ ratio, isLarge }) => ratio < (isLarge ? READABLE_WHEN_LARGE : READABLE_CONTRAST))
    .map(({ text, ink, ground, ratio }) => `${text}: ${ink} on ${ground}, ${ratio.toFixed(1)} : 1`)
}
