const realFetch = globalThis.fetch

/** By "METHOD /path". A function answers anew each time. */
export type Answers = Record<string, object | (() => object)>

/**
 * Answers these requests in the backend's place, with a `Response` or a body that only a hosted project would send.
 * Returns the list of the requests that it has answered. `jest.restoreAllMocks` ends it.
 */
export function answerInstead(answers: Answers) {
  const asked: { request: string; body: unknown }[] = []
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (address, init) => {
    const request = `${init?.method ?? 'GET'} ${new URL(String(address)).pathname}`
    const prepared = answers[request]
    if (!prepared) return realFetch(address, init)
    asked.push({ request, body: init?.body && JSON.parse(String(init.body)) })
    const answer = typeof prepared === 'function' ? prepared() : prepared
    return answer instanceof Response ? answer.clone() : Response.json(answer)
  })
  return asked
}

export const aRefusal = (message: string, status = 400) =>
  Response.json({ code: 'P0001', message }, { status })
