/*
 * Mails the sales report of one business day to a given address. The caller is checked before any
 * data is read, and the REST calls use the token which that check returns. The location's settings
 * give the day rule, and the rule turns the asked or current day into the bounds of the report
 * query. Sending comes last, so an empty report ends in an error and not in a mail.
 */
import type { FunctionEnvironment } from '../_shared/environment.ts'
import { answering, readBody, Refusal } from '../_shared/http.ts'
import { checkCaller, readAddress, sendWithinLimit } from '../_shared/mails.ts'
import { callRest } from '../_shared/project.ts'
import { boundsOf, businessDayOf, toDayRule } from './business-day.ts'
import { composeReportMail, type SalesReport } from './report-mail.ts'

interface Location {
  report_timezone: string | null
  report_day_cutoff: string | null
}

function readDay(value: unknown): string | null {
  if (value === undefined || value === null || value === '') return null
  // The pattern fixes the form, and parsing then refuses a month such as 13.
  const isDay =
    typeof value === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(value) && !Number.isNaN(Date.parse(value))
  if (!isDay) throw new Refusal(400, 'The date must be written as YYYY-MM-DD')
  return value
}

export const createHandler = (env: FunctionEnvironment) =>
  answering(async (request) => {
    const { userId, emailAddress, date } = await readBody(request)
    const { id, token } = await checkCaller(env, request, userId)
    const to = readAddress(emailAddress)
    const asked = readDay(date)

    // The default location is preferred, then an active one, then the oldest. An account without a
    // location gets a UTC day from midnight.
    const [location] = await callRest<Location[]>(
      env,
      token,
      'GET',
      'pos_locations?select=report_timezone,report_day_cutoff&order=is_default.desc,is_active.desc,created_at&limit=1',
    )
    const rule = toDayRule(location?.report_timezone ?? null, location?.report_day_cutoff ?? null)
    const day = asked ?? businessDayOf(Date.now(), rule)
    const { start, end } = boundsOf(day, rule)

    const [report] = await callRest<SalesReport[]>(env, token, 'POST', 'rpc/get_unified_sales_report', {
      p_user_id: id,
      p_start: start,
      p_end: end,
    })
    const [profile] = await callRest<{ business_name: string | null }[]>(
      env,
      token,
      'GET',
      `profiles?select=business_name&id=eq.${id}`,
    )
    if (!report) throw new Error('The sales report came back empty')
    await sendWithinLimit(env, id, { to, ...composeReportMail(day, profile?.business_name ?? null, report) })
    return { success: true }
  })
