import { updatePaymentRecord } from '@/services/domain/payments/payment-changes'
import type { SaleDetails } from '@/services/domain/payments/make-sale'
import {
  generateClientTxnId,
  generateUniqueReference,
  type PaymentProvider,
  type RecordedPayment,
  toResponseCode,
} from '@/services/domain/payments/payment-record'
import { storeMobilePaymentInfo } from '@/services/domain/payments/record-sale'
import { findDevicePayment } from '@/services/domain/payments/stored-payments'
import {
  assertTanzanianGatewaySetUp,
  initiatePayment,
  type PhoneRequestAnswer,
} from '@/services/domain/payments/tanzanian-gateway'
import type { ReceiptEntry } from '@/services/domain/receipt-service/receipt-email'
import { requireOwner } from '@/services/domain/shared/owner'
import { backendNow } from '@/services/platform/backend-clock'
import { createSingleFlight } from '@/utils/single-flight'

interface Payer {
  phoneNumber: string
  provider: PaymentProvider
}

async function askPhone(reference: string, { phoneNumber, provider }: Payer): Promise<PhoneRequestAnswer> {
  const savedRow = await findDevicePayment(await requireOwner(), { reference })
  if (!savedRow) throw new Error('Payment not found')
  return initiatePayment({
    api_source: 'QUENDARIX',
    api_to: provider.name,
    amount: savedRow.amount,
    product: 'POS_SALE',
    callback: savedRow.callback ?? '',
    user: savedRow.client_username ?? '',
    mobileNo: phoneNumber,
    reference,
  })
}

/**
 * Pays one sale by a request to a Tanzanian phone: record the sale, ask the phone, store the answer. Called again after
 * a failure, it goes on at the step that failed.
 */
export function createTanzanianPayment(sale: SaleDetails) {
  const identity = { reference: generateUniqueReference(), clientTxnId: generateClientTxnId() }
  const { reference } = identity
  let recorded: RecordedPayment | undefined
  let sent: (Payer & { answer: PhoneRequestAnswer; date: Date }) | undefined

  async function pay(payer: Payer): Promise<ReceiptEntry> {
    assertTanzanianGatewaySetUp()
    recorded ??= await storeMobilePaymentInfo({ ...sale, ...identity, ...payer })
    sent ??= { ...payer, date: backendNow(), answer: await askPhone(reference, payer) }
    const { phoneNumber, provider, answer, date } = sent
    const change = {
      // The number may have been corrected since the sale was recorded.
      mobile_no: phoneNumber,
      provider_id: provider.id,
      response_order_id: answer.order_id?.toString(),
      response_code: toResponseCode(answer.response_code),
      response_desc: answer.response_desc,
      response_source: answer.source,
    }
    await updatePaymentRecord(reference, change, !recorded.isLocal)
    return { reference, date, amount: sale.amount, recipient: phoneNumber, provider: provider.name }
  }

  const paying = createSingleFlight<ReceiptEntry>()
  return (payer: Payer) => paying.run(() => pay(payer))
}
