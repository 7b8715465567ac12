import { printersUnavailableReason } from './printer-support.web'
import type { TcpTarget } from './tcp'
import type { Wire, WireEvents } from './wire'

export async function openTcp(_target: TcpTarget, _events: WireEvents): Promise<Wire> {
  throw new Error(printersUnavailableReason)
}
