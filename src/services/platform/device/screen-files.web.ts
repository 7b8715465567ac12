import 'expo' // Sets `__loadBundleAsync`, which is replaced here.

import { pause } from '@/utils/time'

import { alertQueue, queueAlert } from './alert-queue'

// The browser loads the file of a screen when the screen is first opened. If that fails, React remembers the failure,
// and the whole register crashes. So without a network this waits.

const RETRY_MS = 1000
const MOST_TRIES_WITH_SERVER = 3
const WAITING = 'This screen is not on this device yet. It opens as soon as the network is back.'

const bundler = globalThis as unknown as { __loadBundleAsync: (path: string) => Promise<void> }
const load = bundler.__loadBundleAsync

const findAnswer = (path: string) => fetch(path, { method: 'HEAD', cache: 'no-store' }).catch(() => null)

function setTold(isTold: boolean): void {
  const { alerts } = alertQueue.getState()
  const others = alerts.filter(({ message }) => message !== WAITING)
  if (isTold) queueAlert('No connection', WAITING)
  else if (others.length < alerts.length) alertQueue.setState({ alerts: others })
}

bundler.__loadBundleAsync = async (path) => {
  let triesWithServer = 0
  let isTold = false
  for (;;) {
    try {
      await load(path)
      if (isTold) setTold(false)
      return
    } catch (error) {
      const answer = await findAnswer(path)
      if (answer) triesWithServer++
      if (answer?.ok === false || triesWithServer === MOST_TRIES_WITH_SERVER) throw error
      if (!answer && !isTold) setTold((isTold = true))
      await pause(RETRY_MS)
    }
  }
}
