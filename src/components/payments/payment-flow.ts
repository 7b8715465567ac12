import { router } from 'expo-router'

type Closer = () => void

/** Which payment sheets are open: their hosts draw them, so the navigation does not know. */
export class PaymentFlowControllerImpl {
  private static only?: PaymentFlowControllerImpl
  private readonly closers = new Map<string, Closer>()

  static get instance(): PaymentFlowControllerImpl {
    return (this.only ??= new PaymentFlowControllerImpl())
  }

  register(name: string, close: Closer): void {
    this.closers.set(name, close)
    console.log(`[PaymentFlow] register modal: ${name}. count=${this.closers.size}`)
  }

  unregister(name: string): void {
    this.closers.delete(name)
    console.log(`[PaymentFlow] unregister modal: ${name}. count=${this.closers.size}`)
  }

  /** One line for each step of a payment, so that a sale can be followed in the device's log. */
  trace(event: string, data?: unknown): void {
    try {
      const text = data === undefined ? '' : JSON.stringify(data)
      console.log(`[PaymentFlow][${new Date().toISOString()}] ${event} ${text}`)
    } catch {
      console.log(`[PaymentFlow] ${event}`, data)
    }
  }

  /** Newest first, then back to the tabs. Each sheet unregisters itself as it goes. */
  closeAll(reason = 'n/a'): void {
    console.log(`[PaymentFlow] closeAll called. reason=${reason} modals=${this.closers.size}`)
    for (const [name, close] of [...this.closers].reverse()) {
      console.log(`[PaymentFlow] closing modal: ${name}`)
      try {
        close()
      } catch (error) {
        console.warn(`[PaymentFlow] failed closing ${name}`, error)
      }
    }
    try {
      router.replace('/(auth)/(tabs)')
    } catch (error) {
      console.warn('[PaymentFlow] router replace to tabs failed', error)
    }
  }
}

export const PaymentFlowController = PaymentFlowControllerImpl.instance

export const paymentTrace = (event: string, data?: unknown): void => PaymentFlowController.trace(event, data)
