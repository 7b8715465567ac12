export { navigateToManualPaymentSuccess } from './hand-over'
export { PaymentFlowController, paymentTrace } from './payment-flow'
export { PaymentMethodsModal } from './PaymentMethodsModal'
