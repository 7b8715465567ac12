/** The time whose calendar date and weekday, here, are those of the business day that begins at the cut-off "HH:MM". */
export function getBusinessDayMoment(time: Date, cutoff?: string | null): Date {
  const [, hours = 0, minutes = 0] = /^([01]\d|2[0-3]):([0-5]\d)$/.exec(cutoff ?? '') ?? []
  const moment = new Date(time)
  moment.setMinutes(moment.getMinutes() - (Number(hours) * 60 + Number(minutes)))
  return moment
}
