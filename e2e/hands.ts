import type { Locator, Page } from '@playwright/test'

/** Nobody hits what is still sliding in. */
export async function waitForRest(target: Locator): Promise<void> {
  await target.waitFor()
  await target.evaluate(async () => {
    const moving = document
      .getAnimations()
      .filter(
        ({ playState, effect }) => playState === 'running' && effect?.getTiming().iterations !== Infinity,
      )
    await Promise.allSettled(moving.map(({ finished }) => finished))
  })
}

export interface Spot {
  x: number
  y: number
}

export const centreOf = async (target: Locator): Promise<Spot> => {
  const { x, y, width, height } = (await target.boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}

/** Of each page's last tap, in ms: when the finger came down, and when the browser was told. */
const lastTaps = new WeakMap<Page, { at: number; toldAt: number }>()

/**
 * Taps the screen `pause` ms after the page's last tap, or without hurry. Each tap carries its own time, as a real one
 * does: a busy machine that passes it on late does not change the pause.
 */
export async function touch(page: Page, spot: Spot, pause?: number): Promise<void> {
  const now = Date.now()
  const last = lastTaps.get(page) ?? { at: now, toldAt: now }
  const at = last.at + (pause ?? now - last.toldAt + 1000)
  lastTaps.set(page, { at, toldAt: now })
  const browser = await page.context().newCDPSession(page)
  const timestamp = at / 1000
  await Promise.all([
    browser.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [spot], timestamp }),
    browser.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp }),
  ])
  await browser.detach()
}

/** A banner that comes or goes moves the screen under the finger: whoever has missed taps again. */
export async function tap(target: Locator): Promise<void> {
  await waitForRest(target)
  // Scrolls to it, and waits until nothing lies over it.
  await target.click({ trial: true })
  const isMissed = await target.evaluateHandle((element) => {
    let isHit = false
    element.addEventListener('touchstart', () => (isHit = true), { capture: true, once: true })
    return () => element.isConnected && !isHit
  })
  await touch(target.page(), await centreOf(target))
  // The tap may have led to another page.
  if (await isMissed.evaluate((find) => find()).catch(() => false)) await tap(target)
}
