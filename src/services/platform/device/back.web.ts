// A browser's Back cannot be prevented, only undone. While a handler has taken Back, the router does not hear of the
// step, and the page that was left is put back into the history. Load this module before the router.

const handlers: (() => void)[] = []
const { history } = window
const [pushState, replaceState, go] = [history.pushState, history.replaceState, history.go].map((method) =>
  method.bind(history),
) as [History['pushState'], History['replaceState'], History['go']]

const readEntry = () => ({ state: history.state as unknown, address: window.location.href })

/**
 * Marks the history entries of this load of the page. The router does not know those of an earlier load, and would
 * start the register anew for them.
 */
const page = performance.timeOrigin
const isOfThisPage = (state: unknown) => (state as { page?: number } | null)?.page === page

let current = readEntry()
/** The router's own step back comes as the same event, on a slow device only after a second. */
let isOwnStep = false

const signing =
  (change: History['pushState']): History['pushState'] =>
  (state, ...rest) => {
    change({ ...(state as object | null), page }, ...rest)
    current = readEntry()
  }
history.pushState = signing(pushState)
history.replaceState = signing(replaceState)
history.go = (delta) => {
  isOwnStep = true
  go(delta)
}

// Back from the first entry would leave the register without a word. So there is always one more entry beneath it.
history.pushState(null, '')

window.addEventListener(
  'popstate',
  (event) => {
    const wasOwnStep = isOwnStep
    isOwnStep = false
    const handler = wasOwnStep ? undefined : handlers.at(-1)
    if (!handler && isOfThisPage(event.state)) {
      current = readEntry()
      return
    }
    event.stopImmediatePropagation()
    pushState(current.state, '', current.address)
    if (handler) handler()
    else if (!wasOwnStep) go(-2)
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
