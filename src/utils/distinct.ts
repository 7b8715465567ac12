/** Each id once, in the order of first mention, without the missing ones. */
export const distinct = (ids: readonly (string | null | undefined)[]): string[] => [
  ...new Set(ids.filter((id): id is string => !!id)),
]
