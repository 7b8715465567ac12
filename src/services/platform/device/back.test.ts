const history = {
  state: null as unknown,
  pushState: (state: unknown) => void (history.state = state),
  replaceState: () => {},
  go: (_delta: number) => {},
}
const browser = Object.assign(new EventTarget(), { history, location: { href: '/' } })
const reportStep = () => browser.dispatchEvent(Object.assign(new Event('popstate'), { state: history.state }))

test("in a browser the router's own step back closes nothing, however late it is reported", () => {
  jest.useFakeTimers()
  Object.assign(globalThis, { window: browser })
  const { takeBack } = jest.requireActual<typeof import('./back')>('./back.web')
  const closeSheet = jest.fn()

  history.go(-1)
  takeBack(closeSheet)
  jest.advanceTimersByTime(1400)
  reportStep()
  expect(closeSheet).not.toHaveBeenCalled()
  reportStep()
  expect(closeSheet).toHaveBeenCalledTimes(1)
})
