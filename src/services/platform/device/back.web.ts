// A browser's Back cannot be refused, only undone: while somebody has taken it, the router is not told of the
// step, and the entry that was left is put back. This module must be loaded before the router listens.

const handlers: (() => void)[] = []
const { history } = window
const [pushState, replaceState, go] = [history.pushState, history.replaceState, history.go].map((method) =>
  method.bind(history),
) as [History['pushState'], History['replaceState'], History['go']]

const readEntry = () => ({ state: history.state as unknown, address: window.location.href })

/** Of this load of the page. The router knows no entry of an earlier one: it would mount the register anew for it. */
const page = performance.timeOrigin
const isOfThisPage = (state: unknown) => (state as { page?: number } | null)?.page === page

let current = readEntry()
/** The router goes back by the same event. It waits this long for it. */
const OWN_STEP_MS = 500
let ownStepAt = -Infinity

const signing =
  (change: History['pushState']): History['pushState'] =>
  (state, ...rest) => {
    change({ ...(state as object | null), page }, ...rest)
    current = readEntry()
  }
history.pushState = signing(pushState)
history.replaceState = signing(replaceState)
history.go = (delta) => {
  ownStepAt = performance.now()
  go(delta)
}

// Back from the first entry would leave the page without a word: there is always one more beneath. Those ahead, of an
// earlier load, are gone with it.
history.pushState(null, '')

window.addEventListener(
  'popstate',
  (event) => {
    const isOwnStep = performance.now() - ownStepAt < OWN_STEP_MS
    ownStepAt = -Infinity
    const handler = isOwnStep ? undefined : handlers.at(-1)
    if (!handler && isOfThisPage(event.state)) {
      current = readEntry()
      return
    }
    event.stopImmediatePropagation()
    pushState(current.state, '', current.address)
    if (handler) handler()
    else if (!isOwnStep) go(-2)
  },
  { capture: true },
)

export function takeBack(handler: () => void): () => void {
  const own = () => handler()
  handlers.push(own)
  return () => {
    const index = handlers.indexOf(own)
    if (index >= 0) handlers.splice(index, 1)
  }
}
