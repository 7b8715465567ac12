/** Refuses such requests of the app until the returned function is called. */
function refuse(method: 'GET' | 'POST', isRefused: (address: string) => boolean): () => void {
  const realFetch = globalThis.fetch
  const spy = jest
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async (address, request) =>
      isRefused(String(address)) && request?.method === method
        ? Response.json({ code: '42501', message: 'permission denied' }, { status: 403 })
        : realFetch(address, request),
    )
  return () => spy.mockRestore()
}

/** Every read of this table. */
export const refuseReads = (table: string) =>
  refuse('GET', (address) => address.includes(`/rest/v1/${table}?`))

export const refuseCalls = (procedure: string) =>
  refuse('POST', (address) => address.endsWith(`/rest/v1/rpc/${procedure}`))
