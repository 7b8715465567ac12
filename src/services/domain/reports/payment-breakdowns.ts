import type {
  CustomerSalesRow,
  NamesById,
  ReportPayment,
  ReportTeamMember,
  TeamMemberSalesRow,
} from '@/types/report'
import { capitalized, formatTeamMemberName } from '@/utils/names'
import { toNumeric } from '@/utils/numbers'

import { memberCanAccessLocation } from '../team-owner'
import {
  isComplimentary,
  isSuccessfulPayment,
  largestFirst,
  mapGroups,
  netOf,
  saysComplimentary,
  sumOf,
} from './values'

// All of these take payments as `beforeDiscount` gives them.

const PROVIDER_NAMES = new Map([
  ['cash', 'Cash'],
  ['cheque', 'Cheque'],
  ['others', 'Others'],
  ['gift or certificate', 'Gift Certificate'],
])

function providerOf(payment: ReportPayment): string {
  const method = payment.payment_method?.trim() || 'Unknown'
  return PROVIDER_NAMES.get(method.toLowerCase()) ?? (isComplimentary(payment) ? 'Complimentary' : method)
}

/** A split sale counts part by part. A free part is an entry of 0. */
export function calculateNetSalesByProvider(payments: readonly ReportPayment[]): Record<string, number> {
  const totals = new Map<string, number>()
  const add = (name: string, amount: number) => totals.set(name, (totals.get(name) ?? 0) + amount)
  for (const payment of payments) {
    if (!payment.parts?.length) {
      add(providerOf(payment), isComplimentary(payment) ? 0 : netOf(payment))
      continue
    }
    for (const part of payment.parts) {
      const name = part.network_name?.trim() || part.payment_method?.trim() || 'Unknown'
      const isFree = saysComplimentary(name) || saysComplimentary(payment.api_source)
      add(capitalized(name), isFree ? 0 : toNumeric(part.amount))
    }
  }
  return Object.fromEntries(totals)
}

export function calculateTopCustomers(
  payments: readonly ReportPayment[],
  customerNames: NamesById,
): CustomerSalesRow[] {
  const rows = mapGroups(
    payments.filter((payment) => payment.customer_id),
    (payment) => payment.customer_id!,
    (id, group) => ({ name: customerNames.get(id) ?? 'Unknown Customer', amount: sumOf(group, netOf) }),
  )
  return largestFirst(rows, (row) => row.amount).slice(0, 5)
}

/** What members of other locations took here is "Unassigned". */
export function calculateTeamMemberSales(
  payments: readonly ReportPayment[],
  teamMembers: readonly ReportTeamMember[],
  locationId?: string | null,
): TeamMemberSalesRow[] {
  const names = new Map(
    teamMembers
      .filter((member) => memberCanAccessLocation(member, locationId))
      .map((member) => [member.id, formatTeamMemberName(member)]),
  )
  const rows = mapGroups(
    payments.filter(
      (payment) => (!locationId || payment.location_id === locationId) && isSuccessfulPayment(payment),
    ),
    ({ team_member_id: id }) => (id && names.has(id) ? id : 'unassigned'),
    (id, group) => {
      const totalSales = sumOf(group, netOf)
      const name = names.get(id) || 'Unassigned'
      return { id, name, salesCount: group.length, totalSales, averageSale: totalSales / group.length }
    },
  )
  return largestFirst(rows, (row) => row.totalSales)
}
