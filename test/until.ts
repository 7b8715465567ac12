/** What work in the background brings about: looked for again and again, for at most a minute. */
export async function until<Found>(find: () => Promise<Found>): Promise<NonNullable<Found>> {
  const giveUpAt = Date.now() + 60_000
  for (;;) {
    const found = await find()
    if (found) return found
    if (Date.now() > giveUpAt) throw new Error(`Waited in vain until ${find}`)
    await new Promise((resolve) => setTimeout(resolve, 10))
  }
}
