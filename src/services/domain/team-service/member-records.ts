import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'
import type { ClockSession } from '@/types/team'
import { logFailure } from '@/utils/errors'

import { getCurrentActiveSession } from './backend-sessions'
import type { Operator } from './operator'

// What the backend keeps of a member's work

export type TeamMemberSale = Database['public']['Tables']['team_member_sales']['Row']

/** Newest first. */
export const getTeamMemberSessions = (memberId: string, limit = 50): Promise<ClockSession[]> =>
  logFailure('Error fetching team member sessions:', async () => {
    const { data } = await supabase
      .from('clock_sessions')
      .select('*, team_member:team_members(*)')
      .eq('team_member_id', memberId)
      .order('clock_in_time', { ascending: false })
      .limit(limit)
      .throwOnError()
    return data
  })

export const recordSale = (
  operator: Operator,
  memberId: string,
  amount: number,
  paymentId: number,
  commissionRate = 0,
): Promise<TeamMemberSale> =>
  logFailure('Error recording sale:', async () => {
    const session = await getCurrentActiveSession(operator)
    const row = {
      id: randomUUID(),
      team_member_id: memberId,
      session_id: session?.id,
      payment_id: paymentId,
      sale_amount: amount,
      commission_rate: commissionRate,
      commission_amount: (amount * commissionRate) / 100,
    }
    const { data } = await supabase.from('team_member_sales').insert(row).select().single().throwOnError()
    return data
  })

/** Newest first. */
export const getTeamMemberSales = (
  memberId: string,
  from?: string | null,
  to?: string | null,
): Promise<TeamMemberSale[]> =>
  logFailure('Error fetching team member sales:', async () => {
    let sales = supabase.from('team_member_sales').select('*').eq('team_member_id', memberId)
    if (from) sales = sales.gte('sale_date', from)
    if (to) sales = sales.lte('sale_date', to)
    return (await sales.order('sale_date', { ascending: false }).throwOnError()).data
  })

export const updatePaymentTeamMember = (paymentId: number, memberId: string): Promise<void> =>
  logFailure('Error updating payment team member:', async () => {
    const payment = supabase.from('payments').update({ team_member_id: memberId }).eq('id', paymentId)
    await payment.throwOnError()
  })
