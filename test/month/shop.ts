import { startPhones } from '../till/phones'
import { openShop as openTill } from '../till/shop'
import type { Member, Ware } from './orders'

type Phones = Awaited<ReturnType<typeof startPhones>>

/** The till's shop, with costs, and with staff unless the owner works alone. */
export async function openShop({ snippeSettings }: Phones, hasStaff: boolean) {
  const { owner, locationId, menu, customerIds } = await openTill(snippeSettings)
  const wares = menu.map((dish, index): Ware => ({ ...dish, cost: 4000 + 1050 * index }))
  for (const { variationId, cost } of wares) {
    const change = { cost_price: cost / 100 }
    await owner.client.from('pos_variations').update(change).eq('id', variationId).throwOnError()
  }
  const staff = ['Asha', 'Ben'].map((preferred_name, index) => ({
    business_owner_id: owner.userId,
    preferred_name,
    pin_code: String(7001 + index),
    created_at: '2024-01-01',
  }))
  const hired = hasStaff
    ? (await owner.client.from('team_members').insert(staff).select().throwOnError()).data
    : []
  return {
    owner,
    locationId,
    wares,
    customers: customerIds.map((id, index) => ({ id, name: `Guest of ${menu[index]!.name}` })),
    staff: hired.map((member): Member => ({ id: member.id, name: member.preferred_name })),
  }
}

export type Shop = Awaited<ReturnType<typeof openShop>>
