export const canDrawFlagEmoji = (): boolean => true
