/** Rounded to hundredths, as timesheets show them. */
export const hoursWorked = (start: string, end: string): number =>
  Math.round((Date.parse(end) - Date.parse(start)) / 36_000) / 100
