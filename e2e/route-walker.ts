import { expect, type Page, type Request, test } from '@playwright/test'

import { SALE_SCREEN } from '../src/constants/routes'
import { listFaintTexts } from './faint-texts'

type Router = Record<'push' | 'navigate' | 'dismissTo', (href: string) => void>
type Factory = (...args: [unknown, unknown, unknown, unknown, { exports?: { router: Router } }]) => void

declare const routerModule: { router: Router }

/** With a folder here, each route leaves a picture there, in light and in dark. */
const PICTURES = process.env.E2E_PICTURES

/** The local backend has none, and refuses to list them. */
const UNSERVED = /passkeys/

/**
 * Many routes have no control that leads to them, and a typed address costs a whole start. So the page's router is
 * picked up while the bundler defines its modules. Runs in the page.
 */
function exposeRouter() {
  let define: (factory: Factory, ...rest: unknown[]) => void
  const watch: typeof define = (factory, ...rest) =>
    define(
      (...args) => {
        factory(...args)
        const { exports } = args[4]
        if (exports && Object.hasOwn(exports, 'router') && Object.hasOwn(exports, 'useRouter'))
          Object.assign(globalThis, { routerModule: exports })
      },
      ...rest,
    )
  Object.defineProperty(globalThis, '__d', { get: () => watch, set: (bundler) => (define = bundler) })
}

/** The texts and controls that reach past a side of the window, where nothing scrolls sideways. Runs in the page. */
function listTooWide(): string[] {
  const scrollsSideways = (element: Element | null): boolean =>
    element !== null &&
    (/auto|scroll/.test(getComputedStyle(element).overflowX) || scrollsSideways(element.parentElement))
  return [...document.querySelectorAll('[dir="auto"], [role], input, textarea, img, svg')]
    .filter((element) => {
      const { left, right, width } = element.getBoundingClientRect()
      const isShown =
        width > 0 && element.checkVisibility({ opacityProperty: true, visibilityProperty: true })
      return isShown && (left < -1 || right > innerWidth + 1) && !scrollsSideways(element.parentElement)
    })
    .map((element) => element.ariaLabel || element.textContent || element.tagName)
}

const isAnythingMoving = () =>
  document
    .getAnimations()
    .some(({ playState, effect }) => playState === 'running' && effect?.getTiming().iterations !== Infinity)

/** Goes from route to route in one page, on a phone in the dark theme. Made before the register loads. */
export async function createWalker(page: Page) {
  await page.addInitScript(exposeRouter)
  await page.emulateMedia({ colorScheme: page.viewportSize()!.width < 600 ? 'dark' : 'light' })
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(String(error)))
  page.on('console', (message) => {
    if (message.type() === 'error' && !UNSERVED.test(message.location().url)) errors.push(message.text())
  })
  const underWay = new Set<Request>()
  page.on('request', (request) => underWay.add(request))
  page.on('requestfinished', (request) => underWay.delete(request))
  page.on('requestfailed', (request) => underWay.delete(request))

  async function takePictures(route: string) {
    const name = route.replace('/(auth)/', '').replace(/[()]/g, '').replaceAll('/', '_')
    for (const colorScheme of ['dark', 'light'] as const) {
      await page.emulateMedia({ colorScheme })
      const path = `${PICTURES}/${test.info().project.name}/${name}.${colorScheme}.png`
      await page.screenshot({ path, animations: 'disabled' })
    }
  }

  return {
    open: (href: string) => page.evaluate((to) => routerModule.router.push(to), href),

    /** What is open comes to rest, without an error, fits the window and can be read. */
    async expectSound(route: string) {
      const spinners = page.locator('[role="progressbar"]:not([aria-valuenow])').filter({ visible: true })
      const findFaults = async () => ({
        requests: [...underWay].map((request) => request.url()),
        spinners: await spinners.count(),
        isMoving: await page.evaluate(isAnythingMoving),
        tooWide: await page.evaluate(listTooWide),
        faint: await listFaintTexts(page),
      })
      await expect
        .configure({ soft: true })
        .poll(findFaults, { message: route, intervals: [50] })
        .toEqual({ requests: [], spinners: 0, isMoving: false, tooWide: [], faint: [] })
      const failures = page.getByText(/^(Could not load|Failed to load|Something went wrong)|not found$/i)
      expect
        .soft(await failures.filter({ visible: true, hasNotText: UNSERVED }).allTextContents(), route)
        .toEqual([])
      expect.soft(errors.splice(0), route).toEqual([])
      if (PICTURES) await takePictures(route)
    },

    async backToSale(from: string) {
      await page.evaluate(
        ({ sale, isTab }) => {
          const { router } = routerModule
          if (isTab) router.navigate(sale)
          else router.dismissTo(sale)
        },
        { sale: SALE_SCREEN, isTab: from.startsWith(SALE_SCREEN) },
      )
      await expect(page.getByRole('tab', { name: 'Checkout', selected: true }), from).toBeVisible()
    },
  }
}
