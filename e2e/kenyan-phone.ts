import type { Page } from '@playwright/test'

const GATEWAY = 'https://kenyan-gateway.test/pg/v1'

const settings = {
  baseUrl: GATEWAY,
  auth: { clientId: 1, username: 'duka', password: 'siri' },
  services: { airtelCollection: 8, mpesaCollection: 10 },
}

/** The register's Kenyan gateway, from its next load on, and the customer behind it. */
export async function startKenyanPhone(page: Page) {
  const asked: { Amount: number; ServiceId: number }[] = []
  /** Of each question, in their order. */
  const results: object[] = []

  await page.addInitScript((kenyanGateway) => {
    let served: object
    Object.defineProperty(globalThis, 'REGISTER_SETTINGS', {
      get: () => served,
      set: (own) => (served = { ...own, kenyanGateway }),
    })
  }, settings)
  await page.route(`${GATEWAY}/**`, (route) => {
    const path = route.request().url().slice(GATEWAY.length)
    const headers = { 'access-control-allow-origin': '*' }
    if (path.startsWith('/oauth/'))
      return route.fulfill({ headers, json: { token: 'token-1', key: 'key-1' } })
    if (path.startsWith('/status/')) {
      const ExternalReference = path.split('/').at(-1)!
      const question = asked.findIndex((body) => JSON.stringify(body).includes(ExternalReference))
      return route.fulfill({ headers, json: { ...results[question], ExternalReference } })
    }
    asked.push(route.request().postDataJSON())
    return route.fulfill({ headers, json: { transactionId: `TX-${asked.length}` } })
  })

  return {
    /** What the customer was asked to pay, and by which service. */
    asked,
    /** To the latest question. "0" pays it. */
    answer(ResultCode: string, ResultDescription = '') {
      results[asked.length - 1] = { ResultCode, ResultDescription }
    },
  }
}
