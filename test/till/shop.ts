import { randomUUID } from 'node:crypto'

import type { Database } from '@/types/database'

import { operator, signUpOwner } from '../backend'
import { addMenu, goneUnits } from '../stocked-menu'
import type { Books } from './audit'
import type { Dish } from './orders'

// The day's shop, as the backend has it

const names =
  'Chips Samosa Pilau Ugali Chapati Mishkaki Biryani Kachori Mandazi Bhajia Githeri Matoke Omelette'
const taxes: Dish['taxes'][] = [[], ['VAT'], ['Levy'], ['VAT', 'Levy']]

export async function openShop(snippeSettings: object) {
  const owner = await signUpOwner()
  const locationId = randomUUID()
  const menu = names.split(' ').map((name, index): Dish => {
    const price = [1000, 333.33, 1250.5, 99.99][index % 4]! + 100 * index
    return {
      id: randomUUID(),
      variationId: randomUUID(),
      name,
      price,
      taxes: taxes[index % 3 ? index % 4 : 3]!,
    }
  })
  const customers = names.split(' ').map((name) => ({ id: randomUUID(), first_name: `Guest of ${name}` }))
  await addMenu(owner, locationId, menu)
  await owner.client.from('customers').insert(customers).throwOnError()
  const provider = { ...snippeSettings, user_id: owner.userId }
  await operator().from('payment_provider_settings').insert(provider).throwOnError()
  return { owner, locationId, menu, customerIds: customers.map(({ id }) => id) }
}

export type Shop = Awaited<ReturnType<typeof openShop>>

type LineRow = Database['public']['Tables']['payment_items']['Row']

/** The column holds JSON as text. */
const taxesOf = ({ tax_details }: LineRow) =>
  (typeof tax_details === 'string' ? JSON.parse(tax_details) : (tax_details ?? [])) as {
    method: string
    amount: number
  }[]

const toCents = (amount: number) => Math.round(amount * 100)

const taxOf = (line: LineRow, kind: string) =>
  taxesOf(line)
    .filter(({ method }) => method === kind)
    .reduce((sum, { amount }) => sum + toCents(amount), 0)

export async function readBooks({ owner, menu }: Shop): Promise<Books> {
  const { client, userId } = owner
  const columns = '*, lines:payment_items(*), parts:payment_parts(*)'
  const { data: payments } = await client.from('payments').select(columns).order('created_at').throwOnError()
  const variations = client.from('pos_variations').select('id, stock:stock_quantity')
  const { data: stocks } = await variations.throwOnError()
  const day = { p_user_id: userId, p_start: '2000-01-01', p_end: '2100-01-01' }
  const { data: reports } = await client.rpc('get_unified_sales_report', day).throwOnError()
  const channels = (reports[0].payment_channels ?? []) as { netSales: number }[]
  return {
    payments: payments.map((payment) => ({
      reference: payment.reference,
      customerId: payment.customer_id,
      status: payment.payment_status,
      method: payment.payment_method,
      amount: toCents(payment.amount),
      discount: toCents(payment.discount_amount),
      parts: (payment.parts as { amount: number; payment_method: string }[]).map((part) => ({
        amount: toCents(part.amount),
        method: part.payment_method,
      })),
      lines: (payment.lines as LineRow[]).map((line) => ({
        dish: menu.find(({ id }) => id === line.item_id)?.name ?? 'unknown',
        quantity: line.quantity,
        total: toCents(line.total_price),
        addedTax: taxOf(line, 'additive'),
        includedTax: taxOf(line, 'inclusive'),
      })),
    })),
    received: channels.reduce((sum, { netSales }) => sum + toCents(netSales), 0),
    goneFromStock: { 'the backend': goneUnits(menu, stocks) },
  }
}
