import '../bench/node-variants'

import { storeOfflinePayment } from '@/services/domain/payments/offline-payment-store'

import { type Soda, sodas, stockOnDevice } from './soda'

/** A register of its own: it sells two sodas offline and is killed as soon as the cashier is told that it worked. */
async function sellAndDie({
  soda,
  payment,
}: {
  soda: Soda
  payment: Parameters<typeof storeOfflinePayment>[0]
}) {
  await stockOnDevice(soda)
  await storeOfflinePayment(payment, [sodas(soda, 2)])
  process.kill(process.pid, 'SIGKILL')
}

void sellAndDie(JSON.parse(process.argv[2]!))
