/*
 * Plays whole working days on simulated registers of one shop and compares the hours stored for
 * the staff with those they worked. `openRegister` turns an hour and a step into a command for a
 * register, and the tests send these one after another, because the order in which registers act,
 * lose their network and hear of each other decides the outcome. The first test scripts one long
 * day, the second group runs a table of short ones, and the last follows who is at work on each
 * tablet after every event.
 */
import { foundShop } from '@test/shop'
import type { StaffStep } from '@test/driven-staff'
import { createRegister } from '@test/driven-registers'
import { until } from '@test/until'

/**
 * Hour 0 of the played day, in milliseconds, 20 hours before this file is loaded. Hour 8 is
 * therefore 12 hours ago, and all registers count from the same moment.
 */
const dayStart = Date.now() - 20 * 3_600_000

/** A register of the shop, at which something happens at an hour of the day. */
function openRegister({ email, password, locationId }: Awaited<ReturnType<typeof foundShop>>) {
  const tell = createRegister({ do: 'open', email, password, locationId })
  // The steps carry their own hour, so a day of work passes without any real waiting.
  const at = (hour: number, step: StaffStep) => tell({ do: 'staff', dayStart, hour, ...step })
  return {
    at,
    signIn: (hour: number) => at(hour, { step: 'sign in', email, password, locationId }),
    connect: (isOnline: boolean) => tell({ do: 'connect', isOnline }),
    sync: () => tell({ do: 'sync' }),
  }
}

test('a day on two registers, with a switch, a sign-out and a lost network: everybody has the hours they worked', async () => {
  const shop = await foundShop()
  const harbour = await shop.add('pos_locations', { name: 'Harbour' })
  const hire = (preferred_name: string, pin_code: string) =>
    shop.add('team_members', { preferred_name, pin_code, business_owner_id: shop.userId })
  // Maps the id of a member to the name, since the rows read back carry the id alone.
  const staff = { [await hire('Ada', '1111')]: 'Ada', [await hire('Ben', '2222')]: 'Ben' }
  const [counter, office] = [openRegister(shop), openRegister(shop)]

  await counter.signIn(8)
  await counter.at(8, { step: 'PIN', pin: '1111' })
  await office.signIn(8)
  await office.at(8, { step: 'PIN', pin: '2222' })

  // Ben changes location twice and enters his PIN again each time. This must neither break nor
  // double his morning from 8 to 12.
  await office.at(9, { step: 'switch', locationId: harbour })
  await office.at(9, { step: 'PIN', pin: '2222' })
  await counter.connect(false)
  await office.at(10, { step: 'switch', locationId: shop.locationId })
  await office.at(10, { step: 'PIN', pin: '2222' })
  // The office loses its network before the sign-out, so Ben's leaving at 12 has to reach the
  // server later, after the reconnection.
  await office.connect(false)
  await office.at(12, { step: 'sign out' })
  await office.connect(true)
  await office.signIn(14)
  await office.at(14, { step: 'PIN', pin: '2222' })
  await counter.connect(true)
  await office.at(15, { step: 'sign out' })
  await counter.at(16, { step: 'clock out' })

  // Adds up the rows of each person, because one day can leave several: Ben's 4 hours until 12 and
  // 1 hour from 14 to 15 give 5, while Ada's single stretch from 8 to 16 gives 8.
  const readHours = async (table: string, column: string) => {
    const hours: Record<string, number> = {}
    for (const row of (await shop.read(table))!) {
      const name = staff[row.team_member_id]!
      hours[name] = (hours[name] ?? 0) + row[column]
    }
    return hours
  }
  // What the counter did offline arrives with some delay. Syncing is repeated until no session is
  // active, since the hours are final only then.
  await until(async () => {
    await counter.sync()
    return (await shop.read('clock_sessions', { is_active: true }))!.length === 0
  })
  expect(await readHours('clock_sessions', 'total_hours')).toEqual({ Ada: 8, Ben: 5 })
  expect(await readHours('shift_logs', 'actual_hours')).toEqual({ Ada: 8, Ben: 5 })
})

/** What happens at two registers, hour by hour. Ada and Ben enter their PINs, take over, use a register, or clock out. */
const DAYS: { why: string; day: string; worked: [from: number, until: number][] }[] = [
  {
    why: 'the first register tells of her lunch when she is long at work at the second',
    day: '8 counter Ada, 9 counter offline, 11 counter out, 12 office Ada, 15 counter online, 16 office out',
    worked: [
      [8, 11],
      [12, 16],
    ],
  },
  {
    why: 'the first register tells of her lunch when she has gone home',
    day: '8 counter Ada, 9 counter offline, 11 counter out, 12 office Ada, 14 office out, 15 counter online',
    worked: [
      [8, 11],
      [12, 14],
    ],
  },
  {
    why: 'she is clocked out at the first, without a network, after she has come to the second',
    day: '8 counter Ada, 9 counter offline, 12 office Ada, 13 counter out, 15 counter online, 16 office out',
    worked: [[8, 16]],
  },
  {
    why: 'she goes home from the second, and the first is left open until Ben comes',
    day: '8 counter Ada, 9 office Ben, 12 office Ada, 16 office out, 19 counter Ben, 20 counter out',
    worked: [[8, 16]],
  },
  {
    why: 'she goes home from the second, and the first has no network when Ben comes',
    day: '8 counter Ada, 9 counter offline, 12 office Ada, 16 office out, 19 counter Ben, 20 counter online',
    worked: [[8, 16]],
  },
  {
    why: 'a PIN at the second ends nothing at the first',
    day: '8 counter Ada, 9 office Ben, 10 office Ada, 11 counter Ada, 12 office Ben, 16 counter out, 17 office out',
    worked: [[8, 16]],
  },
  {
    why: 'a colleague takes the second when she is back at the first, and she goes on there without a PIN',
    day: '8 counter Ada, 10 office Ada, 11 counter touch, 12 office Ben, 13 counter touch, 16 counter out, 17 office out',
    worked: [[8, 16]],
  },
  {
    why: 'back from a break at the first, which has not heard that she went',
    day: '8 counter Ada, 9 counter offline, 10 office Ada, 12 office out, 13 counter Ada, 17 counter out, 18 counter online',
    worked: [
      [8, 12],
      [13, 17],
    ],
  },
  {
    why: 'the second tells of her break when she is back at the first',
    day: '8 counter Ada, 9 office offline, 10 office Ada, 12 office out, 13 counter Ada, 15 office online, 17 counter out',
    worked: [
      [8, 12],
      [13, 17],
    ],
  },
  {
    why: 'the second tells of her break when she has gone home',
    day: '8 counter Ada, 9 office offline, 10 office Ada, 12 office out, 13 counter Ada, 17 counter out, 18 office online',
    worked: [
      [8, 12],
      [13, 17],
    ],
  },
]

describe('on two registers, one of which loses its network', () => {
  let shop: Awaited<ReturnType<typeof foundShop>>
  let registers: Record<string, ReturnType<typeof openRegister>>
  // Ada's member id for each case, at the same index as its row in `DAYS`.
  const adas: string[] = []
  // Gives each member a PIN of their own: case 3 has 3003 for Ada and 4003 for Ben. The ranges
  // stay apart for up to 1000 cases.
  const pinOf = (name: string, index: number) => String((name === 'Ada' ? 3000 : 4000) + index)

  beforeAll(async () => {
    shop = await foundShop()
    // Each case hires its own two members, since all take place on the same day.
    const hire = (name: string, index: number) =>
      shop.add('team_members', {
        preferred_name: `${name} ${index}`,
        pin_code: pinOf(name, index),
        business_owner_id: shop.userId,
      })
    for (const index of DAYS.keys()) {
      adas.push(await hire('Ada', index))
      await hire('Ben', index)
    }
    // All cases share these two registers, so a day that takes one offline must also bring it back
    // online before it ends, as those in the table do.
    registers = { counter: openRegister(shop), office: openRegister(shop) }
    for (const register of Object.values(registers)) await register.signIn(8)
  })

  test.each(DAYS.map((row, index) => ({ ...row, index })))('$why', async ({ day, worked, index }) => {
    for (const line of day.split(', ')) {
      // An entry reads as hour, register and event: "9 counter offline" disconnects the counter at
      // 9.
      const [hour, name, what] = line.split(' ') as [string, string, string]
      const register = registers[name]!
      // Matches both "online" and "offline". An event that is none of the known words is taken for
      // a name and becomes a PIN entry, so a new kind of event needs its branch before the last
      // one.
      if (what.endsWith('line')) await register.connect(what === 'online')
      else if (what === 'out') await register.at(Number(hour), { step: 'clock out' })
      else if (what === 'touch') await register.at(Number(hour), { step: 'touch' })
      else await register.at(Number(hour), { step: 'PIN', pin: pinOf(what, index) })
      // The register at which it happened sends its news first.
      const others = Object.keys(registers).filter((other) => other !== name)
      // Both registers exchange news after every event, even an offline one, for which this must
      // change nothing yet.
      for (const one of [name, ...others]) await registers[one]!.at(Number(hour), { step: 'hear' })
    }

    // The pairs are start and end of each stretch: [8, 11] and [12, 16] give 3 + 4 = 7 hours.
    const hours = worked.reduce((sum, [from, until]) => sum + until - from, 0)
    // Ben's rows are left out on purpose: in some of the days he is still at work when the day
    // ends.
    const ofAda = { team_member_id: adas[index] }
    const sumOf = async (table: string, column: string) =>
      (await shop.read(table, ofAda))!.reduce((sum, row) => sum + row[column], 0)
    expect(await shop.read('clock_sessions', { ...ofAda, is_active: true })).toEqual([])
    // One decimal place accepts a difference below 0.05 hours, which is three minutes.
    expect(await sumOf('clock_sessions', 'total_hours')).toBeCloseTo(hours, 1)
    expect(await sumOf('shift_logs', 'actual_hours')).toBeCloseTo(hours, 1)
  })
})

test('an evening of three waiters on two tablets: only who has left is asked for a PIN', async () => {
  const shop = await foundShop()
  const pins: Record<string, string> = { Ada: '1111', Ben: '2222', Cleo: '3333' }
  // Ada works from 17 to 19.5 and from 20.6 to 21, which is 2.5 + 0.4. Ben works from 17.1 to 18
  // and from 19.5 to 23, which is 0.9 + 3.5. Cleo works from 18.5 to 20. Time at both tablets at
  // once counts a single time.
  const hours = { Ada: 2.9, Ben: 4.4, Cleo: 1.5 }
  const ids: Record<string, string> = {}
  for (const [name, pin_code] of Object.entries(pins)) {
    const member = { preferred_name: name, pin_code, business_owner_id: shop.userId }
    ids[name] = await shop.add('team_members', member)
  }
  // The order matters: the list of who is working is read in it, so the terrace comes first in the
  // expectations too.
  const tablets = { terrace: openRegister(shop), bar: openRegister(shop) }
  for (const tablet of Object.values(tablets)) await tablet.signIn(17)

  // The hour, the tablet, what happens at it, and who then works at the terrace's tablet and at the bar's.
  const evening: [number, keyof typeof tablets, string, (string | null)[]][] = [
    [17, 'terrace', 'Ada', ['Ada', null]],
    [17.1, 'bar', 'Ben', ['Ada', 'Ben']],
    [18, 'bar', 'Ada', ['Ada', 'Ada']],
    [18.1, 'terrace', 'order', ['Ada', 'Ada']],
    [18.5, 'bar', 'Cleo', ['Ada', 'Cleo']],
    [19, 'terrace', 'order', ['Ada', 'Cleo']],
    [19.5, 'terrace', 'Ben', ['Ben', 'Cleo']],
    [20, 'bar', 'Ben', ['Ben', 'Ben']],
    [20.1, 'terrace', 'order', ['Ben', 'Ben']],
    // The clock button clocks Ben out at the bar's tablet, not at the terrace's.
    [20.5, 'bar', 'out', ['Ben', null]],
    [20.6, 'bar', 'Ada', ['Ben', 'Ada']],
    [21, 'bar', 'Ben', ['Ben', 'Ben']],
    [23, 'bar', 'out', [null, null]],
  ]
  for (const [hour, name, what, expected] of evening) {
    const tablet = tablets[name]
    if (what === 'out') await tablet.at(hour, { step: 'clock out' })
    else if (what === 'order') await tablet.at(hour, { step: 'touch' })
    else await tablet.at(hour, { step: 'PIN', pin: pins[what]! })
    // The tablet at which it happened goes first and then has a second turn, so its news is out
    // before the other one listens.
    for (const one of [tablet, ...Object.values(tablets)]) await one.at(hour, { step: 'hear' })
    const working = []
    // Asks again after that exchange, and takes the answer as the person now at work there, or
    // null when a PIN is needed.
    for (const one of Object.values(tablets)) working.push(await one.at(hour, { step: 'hear' }))
    // The hour stands on both sides so that a failure shows at which event the evening went wrong.
    expect({ hour, working }).toEqual({ hour, working: expected })
  }

  for (const [name, worked] of Object.entries(hours)) {
    // A member can have several sessions in an evening, as Ada and Ben do, so their hours are
    // added up before the comparison.
    const sessions = (await shop.read('clock_sessions', { team_member_id: ids[name] }))!
    expect(sessions.reduce((sum, { total_hours }) => sum + total_hours, 0)).toBeCloseTo(worked, 1)
  }
})
