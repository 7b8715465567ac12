export { PaymentProviderSelectionScreen as default } from '@/components/payments/PaymentProviderSelectionScreen'
