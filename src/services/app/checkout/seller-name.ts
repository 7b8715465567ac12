import type { RecordedPayment } from '@/services/domain/payments/payment-record'
import { teamService } from '@/services/domain/team-service'
import { queryRecords } from '@/services/platform/database/records'
import { useTeamStore } from '@/store/useTeamStore'
import { formatTeamMemberName } from '@/utils/names'

/** Who sold it, as this device has recorded. The operator when that is nobody, or is not in the team any more. */
export async function resolvePaymentServerName(payment: RecordedPayment | null): Promise<string> {
  const operator = useTeamStore.getState().currentTeamMember
  const [sale] = payment
    ? await queryRecords<{ team_member_id: string | null }>('payments', 'reference = ?', [payment.reference])
    : []
  const memberId = sale?.team_member_id
  const isSomebodyElse = memberId && memberId !== operator?.id
  const member = isSomebodyElse ? await teamService.getTeamMemberById(memberId) : null
  return formatTeamMemberName(member) || formatTeamMemberName(operator)
}
