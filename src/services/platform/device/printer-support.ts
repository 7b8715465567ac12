/** Why no thermal printer can be reached from here; null where one can. */
export const printersUnavailableReason: string | null = null
