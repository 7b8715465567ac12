import { printersUnavailableReason } from './printer-support.web'
import type { TcpTarget } from './tcp'

export async function sendOverTcp(_target: TcpTarget, _bytes: string): Promise<void> {
  throw new Error(printersUnavailableReason)
}
