export const hoursBetween = (start: string, end: string): number =>
  (Date.parse(end) - Date.parse(start)) / 3_600_000

/** As timesheets show them. */
export const hoursWorked = (start: string, end: string): number =>
  Math.round(hoursBetween(start, end) * 100) / 100
