/*
 * Sends a mail whose subject and content come from the request, once the caller has been checked.
 * Omitted html or text becomes an empty string, while null or another type is refused with 400.
 */
import type { FunctionEnvironment } from '../_shared/environment.ts'
import { answering, readBody, Refusal } from '../_shared/http.ts'
import { checkCaller, readAddress, sendWithinLimit } from '../_shared/mails.ts'

export const createHandler = (env: FunctionEnvironment) =>
  answering(async (request) => {
    const { to, subject, html = '', text = '', userId } = await readBody(request)
    const { id } = await checkCaller(env, request, userId)
    if (typeof subject !== 'string' || typeof html !== 'string' || typeof text !== 'string') {
      throw new Refusal(400, 'A mail needs a subject and a text')
    }
    await sendWithinLimit(env, id, { to: readAddress(to), subject, html, text })
    return { success: true }
  })
