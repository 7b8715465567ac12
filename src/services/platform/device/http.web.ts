/** Answers once the whole body is there, so that the request's signal and a broken download end the call itself. */
export const fetchWhole: typeof fetch = async (input, init) => {
  const response = await fetch(input, init)
  await response.clone().arrayBuffer()
  return response
}

/** To a hosted backend all go over one connection. */
export const REQUESTS_AT_ONCE = Infinity
