import { useWrite } from '@/hooks/queries/useWrite'
import { sendDailySalesReport, sendTestEmail, type SentMail } from '@/services/domain/email-report-service'

/** Both kinds of mail share one busy flag and one error. */
export function useEmailReports() {
  const { mutateAsync, isPending, error, reset } = useWrite({
    write: (send: () => Promise<SentMail>) => send(),
  })
  return {
    loading: isPending,
    error: error?.message ?? null,
    sendDailySalesReport: (address: string, date?: string) =>
      mutateAsync(() => sendDailySalesReport(address, date)),
    sendTestEmail: (address: string) => mutateAsync(() => sendTestEmail(address)),
    clearError: () => void (error && reset()),
  }
}
