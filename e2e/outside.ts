import type { Page } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'

import { serviceRoleKey } from '../local-backend/tokens'
import { connect } from './shop'

// What the systems around the register write, and no screen of its own.

/** As the back office does. */
export async function startLoyaltyProgram(office: SupabaseClient, { pointPer }: { pointPer: number }) {
  const program = await office
    .from('loyalty_programs')
    .insert({ name: 'Regulars' })
    .select('id')
    .single()
    .throwOnError()
  await office
    .from('loyalty_rules')
    .insert({ program_id: program.data.id, rule_type: 'spend', points_value: 1, spend_amount: pointPer })
    .throwOnError()
}

interface Order {
  customer: string
  item: string
  quantity: number
}

/** As the storefront's server does, for an order that is paid at pickup. */
export async function orderOnline(page: Page, office: SupabaseClient, { customer, item, quantity }: Order) {
  const { data: ware } = await office.from('pos_items').select().eq('name', item).single().throwOnError()
  const total = quantity * ware.price
  const storefront = await connect(page, serviceRoleKey)
  await storefront
    .from('menu_order_inquiries')
    .insert({
      business_owner_id: ware.user_id,
      menu_slug: 'menu',
      customer_name: customer,
      line_items: [{ itemId: ware.id, name: item, quantity, unitPrice: ware.price }],
      subtotal_amount: total,
      total_amount: total,
    })
    .throwOnError()
}
