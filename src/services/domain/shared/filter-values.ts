/** One value of the backend's filter syntax, whatever signs it holds. */
export const quoted = (value: string) => `"${value.replace(/[\\"]/g, '\\$&')}"`

/** For `.or()`: one of the columns contains the text, in any case. */
export function anyContains(columns: readonly string[], text: string): string {
  const pattern = quoted(`%${text.replace(/[\\%_]/g, '\\$&')}%`)
  return columns.map((column) => `${column}.ilike.${pattern}`).join()
}

/** For `or`: the rows of the location, and those that name none. */
export const atLocation = (locationId: string | null): string =>
  ['location_id.is.null', ...(locationId ? [`location_id.eq.${locationId}`] : [])].join()
