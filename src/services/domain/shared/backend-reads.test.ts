import { failNext, openShop, signInNewOwner } from '@test/owner-session'

import { getDepartments, getDepartmentsWithCounts } from '@/services/domain/department-service'
import { discountService } from '@/services/domain/discount-service'
import { getModifierGroups } from '@/services/domain/modifier-service'
import { getFloors } from '@/services/domain/table-service/floors'
import { getTaxes } from '@/services/domain/tax-service'
import { supabase } from '@/services/platform/supabase'

let owner: string
beforeAll(async () => void (owner = await signInNewOwner()))
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})

// Shown an empty list, somebody would add the tax or printer again, and then both would count.
test.each([
  { table: 'pos_taxes', read: getTaxes },
  { table: 'pos_discounts', required: { type: 'amount' }, read: () => discountService.getAllDiscounts() },
  { table: 'pos_modifier_groups', read: () => getModifierGroups() },
  { table: 'pos_departments', read: () => getDepartments() },
  { table: 'pos_departments', read: () => getDepartmentsWithCounts() },
  { table: 'pos_floors', read: () => getFloors() },
])(
  'on a new device, $table that cannot be read are no empty list',
  async ({ table, required = {}, read }) => {
    await supabase
      .from(table as 'pos_floors')
      .insert({ name: 'First', location_id: openShop(), ...(required as object) })
      .throwOnError()
    await failNext(owner, 'GET', table)
    await expect(read()).rejects.toBeDefined()
    expect(await read()).toMatchObject([{ name: 'First' }])
    await failNext(owner, 'GET', table)
    expect(await read()).toMatchObject([{ name: 'First' }])
  },
)
