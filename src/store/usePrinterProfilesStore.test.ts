import type { PrinterProfile } from '@/types/printer-profile'

const KEY = 'printer-profiles'

const aProfile = (id: string, over: Partial<PrinterProfile> = {}): PrinterProfile => ({
  id,
  name: id,
  function: 'receipt',
  enabled: true,
  assignedPrinterId: null,
  options: {},
  capabilities: {},
  createdAt: 1,
  updatedAt: 1,
  ...over,
})

const aKitchen = (id: string, departmentIds: string[], over: Partial<PrinterProfile> = {}) =>
  aProfile(id, { function: 'kitchen_ticket', options: { departmentIds }, ...over })

const stored = (profiles: unknown[], version = 3) => JSON.stringify({ state: { profiles }, version })

/** A start of the app on a device that holds this text. */
function start(text?: string) {
  jest.resetModules()
  const { kvStorage } =
    require('@/services/platform/kv-storage') as typeof import('@/services/platform/kv-storage')
  if (text) kvStorage.setString(KEY, text)
  else kvStorage.remove(KEY)
  const module = require('./usePrinterProfilesStore') as typeof import('./usePrinterProfilesStore')
  return {
    state: module.usePrinterProfilesStore.getState,
    loaded: module.whenPrinterProfilesLoaded(),
    saved: () => kvStorage.getJSON<{ version: number; state: { profiles: PrinterProfile[] } }>(KEY)!,
  }
}

async function load(text?: string) {
  const app = start(text)
  await app.loaded
  return app
}

test.each([
  { why: 'a fresh install', text: undefined },
  { why: 'an empty list', text: stored([]) },
  { why: 'an old state that is no record', text: '{"state":7,"version":1}' },
  { why: 'text that is no JSON', text: '{oops' },
])('$why has the default routes, and takes changes', async ({ text }) => {
  jest.spyOn(console, 'warn').mockImplementation()
  const { state, saved } = await load(text)
  const names = ['receipt', 'kitchen_ticket', 'department_ticket', 'bill', 'label'] as const
  expect(names.map((name) => state().getProfileByFunction(name)?.name)).toEqual([
    'Receipts',
    'Kitchen',
    'Kitchen',
    'Bills',
    undefined,
  ])
  state().deleteProfile('profile-kitchen-default')
  expect(saved().state.profiles.map(({ name }) => name)).toEqual(['Receipts', 'Bills'])
})

test('changes made before the stored profiles are in wait for them, in order', async () => {
  const { state, saved, loaded } = start(stored([aProfile('till', { function: 'bill' })]))
  state().renameProfile('till', 'First')
  state().renameProfile('till', 'Second')
  state().setOption('till', 'removeTopMargin', true)
  state().addProfile(aProfile('new'))
  expect(saved().state.profiles).toMatchObject([{ name: 'till' }])
  await loaded
  expect(saved().state.profiles).toMatchObject([
    { name: 'Second', options: { removeTopMargin: true } },
    { id: 'new' },
  ])
})

test('version 1 gains a bill profile, and a shared department stays with the later profile', async () => {
  const first = { ...aKitchen('A', ['D', 'E']), capabilities: undefined }
  const { saved } = await load(stored([first, aKitchen('B', [' D ', 'general'])], 1))
  expect(saved()).toMatchObject({
    version: 3,
    state: {
      profiles: [
        { options: { departmentIds: ['E'] } },
        { options: { departmentIds: ['D', '__uncategorized__'] } },
        { id: 'profile-bill-default' },
      ],
    },
  })
})

test('a bill takes the receipt route only when no profile prints bills', async () => {
  const { state } = await load()
  state().addProfile(aProfile('second', { assignedPrinterId: 'P', capabilities: { receipts: true } }))
  expect(state().getProfileByFunction('receipt')?.id).toBe('second')
  expect(state().getProfileByFunction('bill')?.id).toBe('profile-bill-default')
  state().toggleEnabled('profile-bill-default', false)
  expect(state().getProfileByFunction('bill')?.id).toBe('second')
})

test('a department goes to the kitchen profile that names it, else to the default one', async () => {
  const { state } = await load()
  const routeOf = (id?: string) => state().getProfileForDepartment(id)?.id
  state().addProfile(aKitchen('bar', ['D', 'uncategorized']))
  expect(['D', undefined, 'general', 'General'].map(routeOf)).toEqual([
    'bar',
    'bar',
    'bar',
    'profile-kitchen-default',
  ])
  state().setCapability('bar', 'in_person_order_tickets', false)
  expect(routeOf('D')).toBe('profile-kitchen-default')
  state().toggleEnabled('profile-kitchen-default', false)
  expect(routeOf('D')).toBeUndefined()
})

test('assigning a department takes it from the profile that had it and touches no other', async () => {
  const { state } = await load(stored([aKitchen('A', ['D', 'E']), aKitchen('B', []), aKitchen('C', ['F'])]))
  state().assignDepartments('gone', ['F'])
  state().assignDepartments('B', ['D', ' D'])
  expect(
    state()
      .profiles.slice(0, 3)
      .map(({ options, updatedAt }) => [options.departmentIds, updatedAt > 1]),
  ).toEqual([
    [['E'], true],
    [['D'], true],
    [['F'], false],
  ])
})
