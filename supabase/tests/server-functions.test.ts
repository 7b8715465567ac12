/*
 * Calls the functions send-email, send-daily-report and payment-callback over HTTP and checks the
 * answer together with what is left behind in the database or the mail store. The first two are
 * invoked through the client of an account, so its session decides who may send. The callback
 * tests post with plain fetch and no session, and there the token in the address of a stored
 * payment decides. What a call did is read back through operator() or by recipient from the mail
 * URL, so recipients and references are random wherever a test looks for them again.
 */
import { randomUUID } from 'node:crypto'

import { anonymous, backend, operator, signUpOwner, type Account } from '@test/backend'

/**
 * On an error status the client gives null as data and leaves the response unread, so the body is
 * parsed from there. On success the client has already consumed the response, and data is used.
 */
async function invoke({ client }: Pick<Account, 'client'>, name: string, body: object) {
  const { data, response } = await client.functions.invoke(name, { body })
  return { status: response!.status, body: data ?? (await response!.json()) }
}

/**
 * `over` is spread last, so a test can replace a field or set it to null.
 */
const aMail = ({ userId }: Account, over: object = {}) => ({
  to: `${randomUUID()}@example.com`,
  subject: 'Hello',
  html: '<b>Hi</b>',
  text: 'Hi',
  userId,
  ...over,
})

const readMails = async (to: string) => (await fetch(`${backend.mailUrl}?to=${to}`)).json()

describe('send-email', () => {
  test('sends the mail unchanged', async () => {
    const account = await signUpOwner()
    // The stored mail is compared without the userId, so it is taken out here. Passing `mail` back
    // in as `over` sends the same random recipient again.
    const { userId: _owner, ...mail } = aMail(account)
    expect(await invoke(account, 'send-email', aMail(account, mail))).toEqual({
      status: 200,
      body: { success: true },
    })
    // With an array, toMatchObject also checks the length: exactly one mail has to be there.
    expect(await readMails(mail.to)).toMatchObject([mail])
  })

  test('is for owners alone, and for one address at a time', async () => {
    const [account, stranger] = await Promise.all([signUpOwner(), signUpOwner()])
    // Promise.all keeps the order of the calls, so the statuses below line up with them. The
    // stranger has a valid session but names the userId of another account, hence 403 and not 401.
    const statuses = await Promise.all([
      invoke({ client: anonymous() }, 'send-email', aMail(account)),
      invoke(stranger, 'send-email', aMail(account)),
      invoke(account, 'send-email', aMail(account, { to: 'a@example.com,b@example.com' })),
      invoke(account, 'send-email', aMail(account, { subject: null })),
    ])
    expect(statuses.map(({ status }) => status)).toEqual([401, 403, 400, 400])
    for (const { body } of statuses) expect(body).toEqual({ error: expect.any(String) })
  })

  test('stops at 60 mails an hour for each account', async () => {
    const [account, other] = await Promise.all([signUpOwner(), signUpOwner()])
    // Writes back-dated rows straight into the log, so that the limit is reached without sending
    // dozens of mails.
    const note = (count: number, created_at: string) =>
      operator()
        .from('email_log')
        .insert(Array(count).fill({ user_id: account.userId, recipient: 'a@example.com', created_at }))
        .throwOnError()
    const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
    // The 60 rows of 61 minutes ago are outside the hour, and the 59 of 59 minutes ago are inside.
    // One place is left: the next mail is number 60 and passes, and the one after it is refused.
    await note(60, minutesAgo(61))
    await note(59, minutesAgo(59))
    expect((await invoke(account, 'send-email', aMail(account))).status).toBe(200)
    const refused = aMail(account)
    expect((await invoke(account, 'send-email', refused)).status).toBe(429)
    expect(await readMails(refused.to)).toEqual([])
    // The report counts against the same limit as the single mails of its account.
    const report = { userId: account.userId, emailAddress: refused.to }
    expect((await invoke(account, 'send-daily-report', report)).status).toBe(429)
    expect((await invoke(other, 'send-email', aMail(other))).status).toBe(200)
  })
})

describe('send-daily-report', () => {
  test('mails the figures of one business day at all locations', async () => {
    const account = await signUpOwner()
    const { client, userId } = account
    await client.from('profiles').update({ business_name: 'Asha & Co' }).eq('id', userId).throwOnError()
    const main = {
      name: 'Main',
      is_default: true,
      report_timezone: 'Africa/Dar_es_Salaam',
      report_day_cutoff: '04:00',
    }
    // The default location is inserted second and with another time zone than the first, so a
    // report that took just any location would cut the day at the wrong hour.
    await client
      .from('pos_locations')
      .insert([{ name: 'Other', is_default: false, report_timezone: 'Asia/Tokyo' }, main])
      .throwOnError()
    const sell = (amount: number, created_at: string) => {
      const sale = { reference: randomUUID(), api_source: 'TERMINAL', payment_method: 'cash' }
      return client
        .from('payments')
        .insert({ ...sale, amount, created_at })
        .throwOnError()
    }
    // 04:00 in Dar es Salaam (UTC+3) is 01:00 UTC, so the business day runs from 01:00Z on the 5th
    // up to, but not including, 01:00Z on the 6th. The sales of 1 and 2 fall just outside it,
    // which leaves two sales and 1000 + 234.5 = 1,234.50.
    await sell(1, '2026-01-05T00:59:59.999Z')
    await sell(1000, '2026-01-05T01:00:00.000Z')
    await sell(234.5, '2026-01-06T00:59:59.999Z')
    await sell(2, '2026-01-06T01:00:00.000Z')

    const emailAddress = `${randomUUID()}@example.com`
    const ask = (more: object) => invoke(account, 'send-daily-report', { userId, emailAddress, ...more })
    expect(await ask({ date: '2026-01-05' })).toEqual({ status: 200, body: { success: true } })
    const [mail] = await readMails(emailAddress)
    expect(mail.subject).toBe('Asha & Co: sales on 2026-01-05')
    expect(mail.text).toContain('Sales: 2\nGross sales: 1,234.50\n')
    expect(mail.text).toContain('Payments\nCash: 1,234.50')
    expect(mail.html).toContain('Asha &#38; Co')

    // Without a date the report has to cover the business day that is running now. Its mail goes
    // to the same address as the first one and is expected at index 0, so the mail store must list
    // the newest first.
    await sell(77, new Date().toISOString())
    expect((await ask({})).status).toBe(200)
    expect((await readMails(emailAddress))[0].text).toContain('Net sales: 77.00')
    expect((await ask({ date: '2026-13-01' })).status).toBe(400)
    expect((await ask({ userId: randomUUID() })).status).toBe(403)
  })
})

describe('payment-callback', () => {
  let account: Account

  beforeAll(async () => {
    account = await signUpOwner()
  })

  const paid = { response_code: '00', response_desc: 'Paid', order_id: 'order-1', source: 'gateway' }
  const pending = { payment_status: 'Pending', callback_status: 'Pending', response_order_id: null }
  const completed = { payment_status: 'completed', callback_status: 'Success' }
  const failed = { payment_status: 'failed', callback_status: 'Failed' }
  const address = `${backend.url}/functions/v1/payment-callback`

  // The default account is looked up at the time of the call, after beforeAll has set it. The
  // random token is stored as part of the callback address, and `over` can replace any column.
  async function sell(over: object = {}, { client } = account) {
    const gateway = { api_source: 'QUENDARIX', hash: 'digest', callback: `${address}?token=${randomUUID()}` }
    const row = { reference: randomUUID(), amount: 3000, ...gateway, ...pending, ...over }
    return (await client.from('payments').insert(row).select().single().throwOnError()).data!
  }
  const post = (to: string, body: object) => fetch(to, { method: 'POST', body: JSON.stringify(body) })
  const reread = async ({ id }: { id: number }) =>
    (await operator().from('payments').select().eq('id', id).single()).data
  const callsAbout = async ({ id }: { id: number }) =>
    (await operator().from('payment_callbacks').select().eq('payment_id', id)).data

  // `call` is what the gateway adds to reference and digest, and `left` the columns that the
  // payment must have afterwards. The cases that leave a payment pending are still answered with
  // 200.
  test.each([
    {
      why: 'a confirmation',
      call: paid,
      left: { ...completed, response_code: 0, response_order_id: 'order-1' },
    },
    {
      why: 'a confirmation as a number, with its amount',
      call: { response_code: 0, amount: '3000.00' },
      left: completed,
    },
    {
      why: 'a refusal',
      call: { response_code: 'E51', response_desc: 'No funds' },
      left: { ...failed, response_desc: 'No funds' },
    },
    { why: 'no result', call: { response_desc: 'On its way' }, left: pending },
    { why: 'another digest', call: { ...paid, hash: 'forged' }, left: pending },
    { why: 'another amount', call: { ...paid, amount: 1 }, left: pending },
    { why: 'another reference', call: { ...paid, reference: 'REZ1' }, left: pending },
    { why: 'a payment that is settled', sale: completed, call: { response_code: 'E51' }, left: completed },
  ])('$why', async ({ sale, call, left }) => {
    const payment = await sell(sale)
    const { reference, hash } = payment
    // `call` is spread last, so that a case can send another hash or reference than the stored
    // one.
    const answer = await post(payment.callback, { reference, hash, ...call })
    expect([answer.status, await answer.json()]).toEqual([200, { received: true }])
    expect(await reread(payment)).toMatchObject(left)
    // The call is logged under the owner of the payment even where it changes nothing, as with
    // another digest or amount.
    expect(await callsAbout(payment)).toMatchObject([{ user_id: account.userId, payload: call }])
  })

  test('signs that the database cannot hold do not keep a payment waiting', async () => {
    const payment = await sell()
    const { reference, hash } = payment
    // Postgres text cannot hold a NUL, and jsonb refuses a lone surrogate as well. Both are
    // dropped, which turns the description into 'Paid ' with its trailing space. The backslash
    // followed by u0000 is ordinary text, and the emoji is a complete pair, so these two must
    // survive.
    const call = { ...paid, response_desc: 'Pa\0id \ud83d', '\0note': ['\\u0000 😀'] }
    expect((await post(payment.callback, { reference, hash, ...call })).status).toBe(200)
    expect(await reread(payment)).toMatchObject({ ...completed, response_desc: 'Paid ' })
    expect(await callsAbout(payment)).toMatchObject([{ payload: { note: ['\\u0000 😀'] } }])
  })

  test('a payment is settled also when the call cannot be logged', async () => {
    const payment = await sell()
    const { reference, hash } = payment
    // Makes the insert into the log fail. The payment must be completed all the same, while the
    // 500 still reports the failure to the caller.
    const fault = { method: 'POST', path: '/rest/v1/payment_callbacks', status: 503 }
    await fetch(`${backend.url}/test/faults`, { method: 'POST', body: JSON.stringify(fault) })
    const answer = await post(payment.callback, { reference, hash, ...paid })
    expect(answer.status).toBe(500)
    expect(await reread(payment)).toMatchObject(completed)
  })

  test.each([
    { why: 'no token', query: '' },
    { why: 'an empty token', query: '?token=' },
    { why: 'a guessed token', query: `?token=${randomUUID()}` },
    { why: 'a pattern', query: '?token=*' },
  ])('a forger who knows reference and digest gets nowhere with $why', async ({ query }) => {
    const payment = await sell()
    const answer = await post(address + query, { ...payment, ...paid })
    // The answer is the same as for a genuine call, so it does not tell whether the token was
    // right. Nothing is logged either.
    expect([answer.status, await answer.json()]).toEqual([200, { received: true }])
    expect(await reread(payment)).toMatchObject(pending)
    const { data } = await operator().from('payment_callbacks').select().eq('reference', payment.reference)
    expect(data).toEqual([])
  })

  // Both payments carry one reference, so a lookup by reference alone could settle the wrong one.
  test('a token settles its own payment, whoever else has drawn the reference', async () => {
    const mine = await sell()
    const theirs = await sell({ reference: mine.reference }, await signUpOwner())
    await post(theirs.callback, { ...theirs, ...paid })
    expect([await reread(mine), await reread(theirs)]).toMatchObject([pending, completed])
  })

  test('a call that cannot be read is stored as it came', async () => {
    const payment = await sell()
    await fetch(payment.callback, { method: 'POST', body: 'not JSON' })
    expect(await callsAbout(payment)).toMatchObject([{ payload: 'not JSON' }])
  })

  test('a body over 64 KB is refused', async () => {
    const payment = await sell()
    // The filler alone is 65,536 bytes, and the other fields push the body over the limit.
    const answer = await post(payment.callback, { ...payment, ...paid, filler: 'x'.repeat(64 * 1024) })
    expect(answer.status).toBe(413)
    expect(await reread(payment)).toMatchObject(pending)
    expect(await callsAbout(payment)).toEqual([])
  })
})

test('an unknown function answers 404', async () => {
  expect((await invoke({ client: anonymous() }, 'nothing-here', {})).status).toBe(404)
})
