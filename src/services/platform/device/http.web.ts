/** Resolves when the whole body is there. An abort or a broken download fails the call itself. */
export const fetchWhole: typeof fetch = async (input, init) => {
  const response = await fetch(input, init)
  await response.clone().arrayBuffer()
  return response
}

/** A browser sends all requests to a hosted backend over one connection. */
export const REQUESTS_AT_ONCE = Infinity
