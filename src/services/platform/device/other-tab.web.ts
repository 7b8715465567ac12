import { pause } from '@/utils/time'

import { isClaimFree } from './sole-tab.web'

const channel = new BroadcastChannel('register')

/** Claim the register right after it: the other tab asks for it again as soon as it has started anew. */
export const askOtherTabToLeave = (): void => channel.postMessage('leave')

/** For the tab that has the register. Only the end of its page makes the browser let go of the open files. */
export const leaveWhenAsked = (finish: () => Promise<void>): void => {
  channel.onmessage = () => void finish().finally(() => location.reload())
}

const ASK_EVERY_MS = 1000

/**
 * Gives the way to stop. A page that is loaded anew has no claim for a moment: a tab that nobody looks at must not snatch
 * it then.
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
