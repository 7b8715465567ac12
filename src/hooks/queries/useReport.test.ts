import { hire, type Shop, signInToShop, workAs } from '@test/shop'
import { act, renderHook, waitFor } from '@testing-library/react-native'
import { randomUUID } from 'node:crypto'

import { filterFromPreset } from '@/services/domain/reports/filter'
import { supabase } from '@/services/platform/supabase'
import { useTeamStore } from '@/store/useTeamStore'

import { useReport } from './useReport'

let shop: Shop

beforeEach(async () => {
  for (const level of ['log', 'warn'] as const) jest.spyOn(console, level).mockImplementation()
  shop = await signInToShop()
})
afterEach(() => jest.restoreAllMocks())

async function sell(amount: number, team_member_id: string | null = null) {
  const sale = { reference: randomUUID(), api_source: 'TERMINAL', location_id: shop.locationId }
  await shop.client
    .from('payments')
    .insert({ ...sale, amount, team_member_id })
    .throwOnError()
}

test("a cashier sees only their own sales, also live, and no request asks for anybody else's", async () => {
  const colleague = await hire('cashier', 'Bo')
  const cashier = await workAs('cashier')
  await Promise.all([sell(100, cashier.id), sell(7000, colleague.id), sell(9000)])
  const requests = jest.spyOn(globalThis, 'fetch')
  // Every request about money, but for this test's own sales
  const reads = () =>
    requests.mock.calls
      .filter(([url, init]) => !(String(url).endsWith('/payments') && init?.method === 'POST'))
      .map(([url]) => String(url))
      .filter((url) => /v1\/(payment|invoice|pos_expense|rpc\/get_unified)/.test(url))

  const { result } = renderHook(() => useReport())
  await waitFor(() => expect(reads()).toHaveLength(2))
  await waitFor(() => expect(result.current.figures.summary.netSales).toBe(100))
  await sell(5000, colleague.id)
  await sell(20, cashier.id)
  await waitFor(() => expect(result.current.figures.summary.netSales).toBe(120))

  expect(result.current.figures.teamMemberSales).toMatchObject([{ name: 'Ada', salesCount: 2 }])
  expect(reads()).toEqual(
    Array(3).fill(expect.stringMatching(`/payments\\?.*team_member_id=eq.${cashier.id}`)),
  )
})

test("a manager's slow load never shows to the cashier who takes over, nor to a locked register", async () => {
  const cashier = await workAs('cashier')
  const asCashier = useTeamStore.getState()
  await workAs('manager', 'Max')
  await Promise.all([sell(100, cashier.id), sell(9000)])
  let openGate!: () => void
  const gate = new Promise<void>((resolve) => (openGate = resolve))
  const send = globalThis.fetch
  let slow: Promise<Response> | undefined
  jest
    .spyOn(globalThis, 'fetch')
    .mockImplementation((url, init) =>
      /\/payments\?(?!.*team_member_id=eq)/.test(String(url))
        ? (slow = gate.then(() => send(url, init)))
        : send(url, init),
    )
  const shown = new Set<number>()
  const { result } = renderHook(() => {
    const report = useReport()
    shown.add(report.figures.summary.netSales)
    return report
  })
  await waitFor(() => expect(slow).toBeDefined())
  act(() => result.current.setFilter(filterFromPreset('7d')))

  act(() => void useTeamStore.setState(asCashier))
  await waitFor(() => expect(result.current.isLoaded).toBe(true))
  openGate()
  await act(() => slow!.then(result.current.refresh))
  expect([...shown]).toEqual([0, 100])
  expect(result.current.filter.value).toBe('Last 7 Days')

  act(() => void useTeamStore.setState({ currentTeamMember: null, currentSession: null }))
  expect(result.current.isLoaded).toBe(false)
  await waitFor(() => expect(supabase.getChannels()).toEqual([]))
})

test('a report that is out of sight follows nothing, and catches up on its return', async () => {
  const { result, rerender } = renderHook(useReport, { initialProps: true })
  await waitFor(() => expect(result.current.isLoading).toBe(false))
  rerender(false)
  await waitFor(() => expect(supabase.getChannels()).toEqual([]))
  await sell(100)
  rerender(true)
  expect(result.current.isLoading).toBe(false)
  await waitFor(() => expect(result.current.figures.summary.netSales).toBe(100))
})
