const realFetch = globalThis.fetch

/**
 * Requests with this method to this table or "rpc/…" reach the backend, but their answers get lost. Returns the
 * function that ends this.
 */
export function loseAnswers(method: string, table: string, times = Infinity): () => void {
  const spy = jest.spyOn(globalThis, 'fetch').mockImplementation(async (address, request) => {
    const answer = await realFetch(address, request)
    const isMeant = request?.method === method && new URL(String(address)).pathname === `/rest/v1/${table}`
    if (isMeant && times-- > 0) throw new TypeError('Network request failed')
    return answer
  })
  return () => spy.mockRestore()
}
