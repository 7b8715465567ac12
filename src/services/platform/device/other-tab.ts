// Only a browser can have the register open twice.

export const askOtherTabToLeave = (): void => undefined
export const leaveWhenAsked = (_finish: () => Promise<void>): void => undefined
export const whenRegisterIsFree = (_goOn: () => void) => (): void => undefined
