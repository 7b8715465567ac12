export { PaymentProviderSelectionScreen as default } from '@/components/payment-addresses/PaymentProviderSelectionScreen'
