import { pause } from '@/utils/time'

import { isClaimFree } from './sole-tab.web'

const channel = new BroadcastChannel('register')

/** Claim the register right after this call: the other tab reloads and asks for it again. */
export const askOtherTabToLeave = (): void => channel.postMessage('leave')

/** Called by the tab that has the register. Only a reload makes the browser close the open files. */
export const leaveWhenAsked = (finish: () => Promise<void>): void => {
  channel.onmessage = () => void finish().finally(() => location.reload())
}

const ASK_EVERY_MS = 1000

/**
 * Calls `goOn` when no other tab has the register. A tab that reloads is without it for a moment, so a hidden tab
 * does not ask. Returns the function that stops it.
 */
export function whenRegisterIsFree(goOn: () => void): () => void {
  let isStopped = false
  async function ask() {
    do await pause(ASK_EVERY_MS)
    while (!isStopped && (document.hidden || !(await isClaimFree())))
    if (!isStopped) goOn()
  }
  void ask()
  return () => void (isStopped = true)
}
