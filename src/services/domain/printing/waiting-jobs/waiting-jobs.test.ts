/*
 * Sends kitchen tickets through KitchenAutoPrinter to a test printer that can run out of paper,
 * refuse, drop connections or be switched off. Each test compares the slips that came out, in
 * kitchen.jobs, with what still waits in the print jobs store. Much of the printing runs in the
 * background, so the tests poll with until instead of relying on returned promises. The common
 * rule is that a ticket may come late or twice, but is not lost, and that a possible double says
 * so on the slip.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import net from 'node:net'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'

import { assignPrinter } from '@test/assign-printer'
import { startPrinter, type TestPrinter } from '@test/printer'
import { until } from '@test/until'

import { clearAllOfflineDatabaseData } from '@/services/platform/database/wipe'
import { usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'
import { usePrintJobsStore } from '@/store/usePrintJobsStore'

import { ThermalPrinterService } from '..'
import { patience } from '../bridge/patience'
import { KitchenAutoPrinter } from '../kitchen-auto-printer'
import { dropPrintJobs, printWaitingJobs, printNow } from '.'
import { readJobs } from './table'

const folder = mkdtempSync(join(tmpdir(), 'kitchen-killed-'))
// The spawned register inherits this variable with the environment, so both processes are pointed
// at the same folder.
process.env.REGISTER_DATA_DIR = folder
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/**
 * The dot ends the number: "Table 12." gives 12. A slip without such a name gives NaN, which
 * matches no expected table.
 */
const tableOf = (job: string) => Number(/Table (\d+)\./.exec(job)?.[1])
/**
 * Part of the warning on a slip that may have been printed before.
 */
const MARK = 'may be a second copy'
const jobs = () => usePrintJobsStore.getState().jobs
const upTo = (count: number) => Array.from({ length: count }, (_, index) => index + 1)

/**
 * Holds the printer started last. A test that starts a second one has to switch off the first
 * itself, because afterEach reaches just this one.
 */
let kitchen: TestPrinter
beforeEach(() => {
  for (const method of ['warn', 'error', 'log'] as const) jest.spyOn(console, method).mockImplementation()
})
afterEach(() => {
  // Also puts back the waiting times in patience and net.createConnection where a test has
  // replaced them.
  jest.restoreAllMocks()
  return kitchen.switchOff()
})

/**
 * The ticket id follows from the table, so sending the same table twice means the same ticket, not
 * a new one.
 */
const send = (table: number) =>
  KitchenAutoPrinter.printForNewTicket([{ name: 'Burger' }], {
    ticketId: `later-${table}`,
    ticketName: `Table ${table}.`,
  })

test('50 tickets, two empty rolls, a busy printer, one that is switched off, and a register that is killed', async () => {
  kitchen = await startPrinter('Kitchen', { pace: 50 })
  const rollEnds = () => until(async () => kitchen.isWaitingForPaper())
  kitchen.load(2000)
  // The child process gets the printer's record and the number of tickets as one JSON argument.
  const order = JSON.stringify({ record: kitchen.record, count: 50 })
  const register = spawn(process.execPath, ['--import', 'tsx', resolve('test/killed-kitchen.ts'), order], {
    env: process.env,
    stdio: 'ignore',
  })
  // Listens from the start, so that the exit cannot be missed. The promise gives the signal, which
  // is null for a process that ends by itself.
  const killed = new Promise((end) => register.on('exit', (_, signal) => end(signal)))

  await rollEnds()
  kitchen.load(2000)
  await rollEnds()
  kitchen.refuse(3)
  kitchen.load()
  // Waits until a slip is halfway out, so that switching off tears it and the register dies
  // without knowing what became of it.
  await until(async () => kitchen.jobs.length >= 30 && kitchen.isHalfway())
  await kitchen.switchOff()
  register.kill('SIGKILL')
  expect(await killed).toBe('SIGKILL')

  await assignPrinter(kitchen.record)
  // Not awaited: the printer is still off, and the test first has to see the reason appear.
  void printWaitingJobs()
  await until(async () => jobs().some(({ reason }) => reason === 'Kitchen cannot be reached'))
  await kitchen.switchOn()
  await until(async () => kitchen.jobs.length >= 50 && jobs().length === 0)

  // Across the kill and the restart the tickets keep their order, each with one complete slip.
  expect(kitchen.jobs.map(tableOf)).toEqual(upTo(50))
  const copies = kitchen.jobs.filter((job) => job.includes(MARK)).map(tableOf)
  // Exactly one slip may carry the mark, that of the torn ticket. If nothing was torn, the
  // expected value is [false], which no table number equals, so the test then fails too.
  expect(copies).toEqual([kitchen.torn.length > 0 && tableOf(kitchen.torn[0]!)])
})

test('a ticket that waits is not added twice, and can be dropped', async () => {
  kitchen = await startPrinter('Kitchen')
  await assignPrinter(kitchen.record)
  // No paper at all, so both tickets have to wait.
  kitchen.load(0)
  const waiting = { status: 'waiting', message: 'Kitchen is out of paper' }
  expect(await Promise.all([send(1), send(2)])).toMatchObject([waiting, waiting])
  // The third call repeats the first ticket. It gets the same answer, and the list below still has
  // two titles.
  expect(await send(1)).toMatchObject(waiting)
  const titles = ['Table 1. - Kitchen', 'Table 2. - Kitchen']
  expect(jobs().map(({ title }) => title)).toEqual(titles)
  // A sign-out leaves them: the food is ordered.
  await clearAllOfflineDatabaseData()
  // Reads the table and not the store, to show that the rows themselves outlive the wipe.
  expect((await readJobs()).map(({ title }) => title)).toEqual(titles)

  // Table 1 is dropped while there is still no paper, so that after loading only table 2 comes
  // out.
  await dropPrintJobs([jobs()[0]!.id])
  kitchen.load()
  await until(async () => jobs().length === 0)
  expect(kitchen.jobs.map(tableOf)).toEqual([2])
})

test('a printer that was off for an hour prints what it missed in its order, and says how late that is', async () => {
  kitchen = await startPrinter('Kitchen')
  await assignPrinter(kitchen.record)
  await kitchen.switchOff()
  for (const table of [11, 12, 13]) expect(await send(table)).toMatchObject({ status: 'waiting' })
  // Minutes that each ticket has waited, oldest first, for tables 11, 12 and 13.
  const since = [64, 63, 2].map((minutes) => new Date(Date.now() - minutes * 60_000).toISOString())
  // Backdates the jobs in the store instead of waiting for an hour. Their order stays as it was.
  usePrintJobsStore.setState({ jobs: jobs().map((job, index) => ({ ...job, createdAt: since[index]! })) })
  await kitchen.switchOn()
  await until(async () => jobs().length === 0)
  // The waits of 64 and 63 minutes are printed on the slips, the wait of 2 minutes is not. Where
  // between 2 and 63 the limit lies is not tested.
  expect(kitchen.jobs.map((job) => [tableOf(job), /late by \d+ minutes/.exec(job)?.[0]])).toEqual([
    [11, 'late by 64 minutes'],
    [12, 'late by 63 minutes'],
    [13, undefined],
  ])
})

test('what waits for a broken printer comes from the one that takes its place', async () => {
  kitchen = await startPrinter('Kitchen')
  await assignPrinter(kitchen.record)
  await kitchen.switchOff()
  expect(await send(3)).toMatchObject({ status: 'waiting' })
  // The first printer is already off, so its variable can be reused.
  kitchen = await startPrinter('Bar')
  // Assigning the new printer has to be enough to set the waiting ticket going: nothing here calls
  // printWaitingJobs.
  await assignPrinter(kitchen.record)
  await until(async () => kitchen.jobs.length > 0)
  expect(kitchen.jobs.map(tableOf)).toEqual([3])
})

test('what waits for a profile that is deleted goes where its departments print from then on', async () => {
  kitchen = await startPrinter('Kitchen')
  await assignPrinter(kitchen.record)
  const { addProfile, deleteProfile } = usePrinterProfilesStore.getState()
  // Points to a local port where no printer is expected to answer, so that the soda has to wait
  // for this profile.
  addProfile({
    id: 'bar',
    name: 'Bar',
    function: 'kitchen_ticket',
    enabled: true,
    capabilities: {},
    assignedPrinterId: 'net:127.0.0.1:1',
    options: { departmentIds: ['bar'] },
  })
  await ThermalPrinterService.savePrinterConnection({ ipAddress: '127.0.0.1', port: '1', name: 'Bar' })
  const soda = [{ name: 'Soda', department_id: 'bar' }]
  const meta = { ticketId: 'drinks', ticketName: 'Table 7.' }
  expect(await KitchenAutoPrinter.printForNewTicket(soda, meta)).toMatchObject({ status: 'waiting' })

  // The deletion alone has to send the waiting ticket on to the kitchen printer.
  deleteProfile('bar')
  await until(async () => kitchen.jobs.length > 0)
  expect(kitchen.jobs.map(tableOf)).toEqual([7])
})

test('a printer that does not answer is looked for once, then the cashier is told and the kitchen waits', async () => {
  kitchen = await startPrinter('Kitchen')
  await assignPrinter(kitchen.record)
  // A minute between tries keeps a repeated attempt from adding to the count of dials below.
  jest.replaceProperty(patience, 'retry', 60_000)
  // Each connection fails at once with an error, without touching the network.
  const dial = jest
    .spyOn(net, 'createConnection')
    .mockImplementation(() => new net.Socket().destroy(new Error('No route to host')))
  expect(await send(8)).toMatchObject({ status: 'waiting', message: 'Kitchen cannot be reached' })
  expect(dial).toHaveBeenCalledTimes(1)

  // The real connection has to be back before the next try. That try is asked for by hand, as the
  // next automatic one is a minute away.
  dial.mockRestore()
  void printWaitingJobs()
  await until(async () => jobs().length === 0)
  expect(kitchen.jobs.map(tableOf)).toEqual([8])
})

test('a printer that serves two profiles is tried once at a time, and then left alone for a while', async () => {
  kitchen = await startPrinter('Kitchen')
  await assignPrinter(kitchen.record)
  const { addProfile, deleteProfile } = usePrinterProfilesStore.getState()
  // Has the same printer as the kitchen profile, so one order with a burger and a soda gives two
  // slips on one printer.
  addProfile({
    id: 'bar',
    name: 'Bar',
    function: 'kitchen_ticket',
    enabled: true,
    capabilities: {},
    assignedPrinterId: kitchen.record.id,
    options: { departmentIds: ['bar'] },
  })
  // With both waits at a minute, the register does not come back to the printer by itself during
  // the test.
  for (const wait of ['retry', 'longestRetry'] as const) jest.replaceProperty(patience, wait, 60_000)
  kitchen.load(0)
  const order = (ticketName: string) =>
    KitchenAutoPrinter.printForNewTicket([{ name: 'Burger' }, { name: 'Soda', department_id: 'bar' }], {
      ticketId: ticketName,
      ticketName,
    })
  expect(await order('Table 1.')).toMatchObject({ status: 'waiting' })
  expect(await order('Table 2.')).toMatchObject({ status: 'waiting' })
  // Two orders make four slips, yet the printer sees two connections, not one for each slip.
  expect(kitchen.countConnections()).toBe(2)

  kitchen.load()
  void printWaitingJobs()
  await until(async () => jobs().length === 0)
  expect(kitchen.jobs.map(tableOf)).toEqual([1, 1, 2, 2])
  // The profile store is shared by the tests here, and a leftover profile would take the sodas of
  // later ones.
  deleteProfile('bar')
})

test('a printer that breaks off at each cut gets no ticket for ever; somebody is asked to look', async () => {
  kitchen = await startPrinter('Kitchen', { atCut: 'breaks off' })
  await assignPrinter(kitchen.record)
  for (const table of [4, 5, 6]) void send(table)
  // A job without a reason counts as not doubtful, so the waits below last until each remaining
  // job has this message.
  const isDoubtful = ({ reason = '' }) => reason === 'Kitchen does not say whether it has printed: look there'
  await until(async () => jobs().length === 3 && jobs().every(isDoubtful))
  await printWaitingJobs()
  // Drops the first two jobs, which leaves table 6 for printNow.
  await dropPrintJobs([jobs()[0]!.id, jobs()[1]!.id])
  await printNow()
  await until(async () => kitchen.jobs.length > 5 && jobs().every(isDoubtful))
  // Table 4 comes three times and then no more, so the tries for a doubtful slip have an end. The
  // second 6 is the copy that printNow asked for.
  expect(kitchen.jobs.map(tableOf)).toEqual([4, 4, 4, 5, 6, 6])
  expect(kitchen.jobs.at(-1)).toContain(MARK)
})

test('what a printer did not take while it was busy with another register comes with the next ticket', async () => {
  kitchen = await startPrinter('Kitchen')
  await assignPrinter(kitchen.record)
  kitchen.drop(3)
  // Not awaited, because this ticket ends in doubt and the test watches the store for that.
  void send(31)
  await until(async () => jobs().some(({ reason = '' }) => reason.endsWith('look there')))
  expect(await send(32)).toEqual({ status: 'printed' })
  await until(async () => jobs().length === 0)
  // The new ticket goes first. The doubtful one follows with the mark, since the register cannot
  // know that it never came out.
  expect(kitchen.jobs.map(tableOf)).toEqual([32, 31])
  expect(kitchen.jobs[1]).toContain(MARK)
})

test.each([
  { why: 'ends the connection at each cut', model: { atCut: 'ends' } },
  { why: 'says nothing and ends the connection at each cut', model: { atCut: 'ends', answers: false } },
] as const)('the slips of two departments come once from a printer that $why', async ({ why, model }) => {
  kitchen = await startPrinter('Kitchen', model)
  await assignPrinter(kitchen.record)
  const dishes = [{ name: 'Burger' }, { name: 'Soda', department_id: 'bar', department_name: 'Bar' }]
  // The reason is part of the ticket id, so that the second run does not repeat the tickets of the
  // first.
  const order = (ticketName: string) =>
    KitchenAutoPrinter.printForNewTicket(dishes, { ticketId: `${why} ${ticketName}`, ticketName })
  expect([await order('Table 1.'), await order('Table 2.')]).toEqual([
    { status: 'printed' },
    { status: 'printed' },
  ])
  expect(kitchen.jobs.map(tableOf)).toEqual([1, 1, 2, 2])
  // A connection that ends at the cut is no ground for doubt, so no slip is marked as a copy.
  expect(kitchen.jobs.filter((job) => job.includes(MARK))).toEqual([])
})

test('a ticket comes again, marked, from a silent printer that took it and broke off', async () => {
  kitchen = await startPrinter('Kitchen', { answers: false })
  await assignPrinter(kitchen.record)
  kitchen.drop(1)
  void send(21)
  await until(async () => kitchen.jobs.length > 0 && jobs().length === 0)
  // The lost first try is not among the slips. [^]* also spans line breaks, so the mark has to
  // stand above the table.
  expect(kitchen.jobs).toEqual([expect.stringMatching(/may be a second copy[^]*Table 21/)])
})

test.each([
  { why: 'says when it has printed', model: {} },
  { why: 'says only how it is', model: { knowsOnlyStatus: true } },
  { why: 'says nothing', model: { answers: false } },
  { why: 'hangs up at each cut', model: { atCut: 'ends' } },
  {
    why: 'says only how it is and hangs up at each cut',
    model: { knowsOnlyStatus: true, atCut: 'ends' },
  },
  { why: 'says nothing and hangs up at each cut', model: { answers: false, atCut: 'ends' } },
] as const)(
  'an evening with a printer that $why: nothing is missing, every double is marked',
  async ({ why, model }) => {
    kitchen = await startPrinter('Kitchen', { ...model, pace: 50 })
    await assignPrinter(kitchen.record)
    const dishes = [{ name: 'Burger' }, { name: 'Soda', department_id: 'bar', department_name: 'Bar' }]
    const order = (table: number) => {
      const meta = { ticketId: `${why} ${table}`, ticketName: `Table ${table}.` }
      void KitchenAutoPrinter.printForNewTicket(dishes, meta)
    }
    const allIsDone = () => until(async () => jobs().length === 0)
    // Sends three tickets without waiting in between, so they queue up.
    upTo(3).forEach(order)
    await allIsDone()
    // Another register prints there.
    kitchen.drop(1)
    order(4)
    await allIsDone()
    order(5)
    await until(async () => kitchen.isHalfway())
    await kitchen.switchOff()
    // The register has to notice the loss before table 6 is ordered; otherwise that ticket would
    // not meet a printer known to be away.
    await until(async () => jobs().some(({ reason }) => reason))
    order(6)
    await kitchen.switchOn()
    await allIsDone()
    // Little paper, so that table 7 runs into the end of the roll and table 8 is ordered during
    // the wait.
    kitchen.load(300)
    order(7)
    await until(async () => kitchen.isWaitingForPaper())
    order(8)
    kitchen.load()
    await allIsDone()

    const slips = upTo(8).flatMap((table) => ['Burger', 'Soda'].map((dish) => ({ table, dish })))
    // A slip is wrong if it never came, or came more than once without the mark. One plain slip
    // with two marked copies passes, and so does a marked one alone; two plain ones fail.
    const wrong = slips.filter(({ table, dish }) => {
      const printed = kitchen.jobs.filter((job) => tableOf(job) === table && job.includes(dish))
      return printed.length === 0 || printed.filter((job) => !job.includes(MARK)).length > 1
    })
    expect(wrong).toEqual([])
  },
)
