const channel = new BroadcastChannel('register')

/** Claim the register right after it: the other tab asks for it again as soon as it has started anew. */
export const askOtherTabToLeave = (): void => channel.postMessage('leave')

/** For the tab that has the register. Only the end of its page makes the browser let go of the open files. */
export const leaveWhenAsked = (finish: () => Promise<void>): void => {
  channel.onmessage = () => void finish().finally(() => location.reload())
}
