import { useLocalSearchParams } from 'expo-router'

import type { PaymentSuccessParams } from '@/services/app/checkout/payment-success-params'
import { PaymentSuccessScreen } from '@/components/payments/success/PaymentSuccessScreen'

export default function PaymentSuccess() {
  const params = useLocalSearchParams() as PaymentSuccessParams
  // Another payment begins anew.
  return <PaymentSuccessScreen key={params.clientTxnId} params={params} />
}
