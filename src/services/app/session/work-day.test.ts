import { foundShop } from '@test/shop'
import type { StaffStep } from '@test/driven-staff'
import { createRegister } from '@test/driven-registers'
import { until } from '@test/until'

const dayStart = Date.now() - 20 * 3_600_000

/** A register of the shop, at which something happens at an hour of the day. */
function openRegister({ email, password, locationId }: Awaited<ReturnType<typeof foundShop>>) {
  const tell = createRegister({ do: 'open', email, password, locationId })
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
  const staff = { [await hire('Ada', '1111')]: 'Ada', [await hire('Ben', '2222')]: 'Ben' }
  const [counter, office] = [openRegister(shop), openRegister(shop)]

  await counter.signIn(8)
  await counter.at(8, { step: 'PIN', pin: '1111' })
  await office.signIn(8)
  await office.at(8, { step: 'PIN', pin: '2222' })

  await office.at(9, { step: 'switch', locationId: harbour })
  await office.at(9, { step: 'PIN', pin: '2222' })
  await counter.connect(false)
  await office.at(10, { step: 'switch', locationId: shop.locationId })
  await office.at(10, { step: 'PIN', pin: '2222' })
  await office.connect(false)
  await office.at(12, { step: 'sign out' })
  await office.connect(true)
  await office.signIn(14)
  await office.at(14, { step: 'PIN', pin: '2222' })
  await counter.connect(true)
  await office.at(15, { step: 'sign out' })
  await counter.at(16, { step: 'clock out' })

  const readHours = async (table: string, column: string) => {
    const hours: Record<string, number> = {}
    for (const row of (await shop.read(table))!) {
      const name = staff[row.team_member_id]!
      hours[name] = (hours[name] ?? 0) + row[column]
    }
    return hours
  }
  await until(async () => {
    await counter.sync()
    return (await shop.read('clock_sessions', { is_active: true }))!.length === 0
  })
  expect(await readHours('clock_sessions', 'total_hours')).toEqual({ Ada: 8, Ben: 5 })
  expect(await readHours('shift_logs', 'actual_hours')).toEqual({ Ada: 8, Ben: 5 })
})
