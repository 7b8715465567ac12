/** Every read of this table is refused, whoever in the app makes it, until the answer is called. */
export function refuseReads(table: string): () => void {
  const realFetch = globalThis.fetch
  const spy = jest
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async (address, request) =>
      String(address).includes(`/rest/v1/${table}?`) && request?.method === 'GET'
        ? Response.json({ code: '42501', message: 'permission denied' }, { status: 403 })
        : realFetch(address, request),
    )
  return () => spy.mockRestore()
}
