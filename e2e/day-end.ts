import { readFile } from 'node:fs/promises'

import { expect, type Page } from '@playwright/test'

import { openFromMenu, openTab } from './new-business'
import { tap, tapButton } from './till'

// What an owner looks at before locking up, on a phone or a tablet.

/** Every sale, the newest first, as its row reads without the time: "TZS 3,000.00, Soda × 2". */
export async function expectHistory(page: Page, sales: string[]): Promise<void> {
  await tap(page.getByRole('tab', { name: /^Trans/ }))
  const time = /, \d\d:\d\d$/
  // A recycling list keeps its rows in any order: only their places tell.
  const readRows = () =>
    page
      .getByRole('button', { name: time })
      .evaluateAll((rows) =>
        rows
          .sort((a, b) => a.getBoundingClientRect().top - b.getBoundingClientRect().top)
          .map((row) => row.ariaLabel!.replace(/\s/g, ' ')),
      )
  await expect.poll(async () => (await readRows()).map((row) => row.replace(time, ''))).toEqual(sales)
}

/** Cards and table lines of the open report: "Net Sales, 12.5K", "Soda, 2, TZS 3,000.00". */
export async function expectFigures(page: Page, figures: string[]): Promise<void> {
  const readFigures = () =>
    page
      .getByRole('group')
      .evaluateAll((groups) => groups.map(({ ariaLabel }) => ariaLabel?.replace(/\s/g, ' ')))
  await expect.poll(readFigures).toEqual(expect.arrayContaining(figures))
}

/** Opens today's sales report. */
export async function expectReport(page: Page, figures: string[]): Promise<void> {
  await openFromMenu(page, 'Reports')
  await expectFigures(page, figures)
}

/** Downloads the open report as CSV, and gives the lines of each table by its name, without the column titles. */
export async function exportReport(page: Page): Promise<Record<string, string[]>> {
  await tapButton(page, 'Export report')
  const [download] = await Promise.all([page.waitForEvent('download'), tapButton(page, 'CSV (.csv)')])
  const text = await readFile(await download.path(), 'utf8')
  const tables = text.trim().split('\r\n\r\n')
  return Object.fromEntries(
    tables.map((table) => table.split('\r\n')).map(([name, , ...lines]) => [name, lines]),
  )
}

/** What the list of items says is left, by name: `{ Soda: '8 in stock' }`. */
export async function expectStock(page: Page, left: Record<string, string>): Promise<void> {
  await openTab(page, 'Items')
  for (const [name, stock] of Object.entries(left))
    await expect(page.getByRole('button', { name: new RegExp(`^${name}, ${stock}, `) })).toBeVisible()
}

/** No sale without a cashier, none twice, and all stock as its ledger says. */
export async function expectReconciled(page: Page): Promise<void> {
  await openFromMenu(page, 'Reconciliation')
  await expect(page.getByText('All clear')).toHaveCount(3)
  await expect(page.getByText('No discrepancies found — safe to close shift.')).toBeVisible()
  await tapButton(page, 'Close')
}
