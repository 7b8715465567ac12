// A browser's Back cannot be refused, only undone: while somebody has taken it, the router is not told of the
// step, and the entry that was left is put back. This module must be loaded before the router listens.

const handlers: (() => void)[] = []
const { history } = window
const [pushState, replaceState, go] = [history.pushState, history.replaceState, history.go].map((method) =>
  method.bind(history),
) as [History['pushState'], History['replaceState'], History['go']]

const readEntry = () => ({ state: history.state as unknown, address: window.location.href })

// Back from the first entry would leave the page without a word: there is always one more beneath.
const FLOOR = 'register-floor'
const [arrival] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
if (arrival?.type === 'navigate') {
  replaceState(FLOOR, '')
  pushState(null, '')
}

let current = readEntry()
/** The router goes back by the same event. It waits this long for it. */
const OWN_STEP_MS = 500
let ownStepAt = -Infinity

const remembering =
  (change: History['pushState']): History['pushState'] =>
  (...entry) => {
    change(...entry)
    current = readEntry()
  }
history.pushState = remembering(pushState)
history.replaceState = remembering(replaceState)
history.go = (delta) => {
  ownStepAt = performance.now()
  go(delta)
}

window.addEventListener(
  'popstate',
  (event) => {
    const isOwnStep = performance.now() - ownStepAt < OWN_STEP_MS
    ownStepAt = -Infinity
    const handler = isOwnStep ? undefined : handlers.at(-1)
    if (!handler && event.state !== FLOOR) {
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
