import './register-settings'

import { createServer, type AddressInfo, type Socket } from 'node:net'

import { dropPrintJobs } from '@/services/domain/printing/waiting-jobs'
import { usePrintJobsStore } from '@/store/usePrintJobsStore'

import './short-patience'

// A ticket that waits for the printer of one test would come out in the next.
afterEach(() => dropPrintJobs(usePrintJobsStore.getState().jobs.map(({ id }) => id)))

export type TestPrinter = Awaited<ReturnType<typeof startPrinter>>

interface Model {
  /** False for a printer that takes everything and says nothing. */
  answers?: boolean
  /** It tells its status, but not whether it has printed. */
  knowsOnlyStatus?: boolean
  /** How the connection ends at each cut of the paper. What is sent after that is lost. */
  atCut?: 'ends' | 'breaks off'
  /** How many bytes it takes ahead of the printing. */
  buffer?: number
  /** How many bytes of text it prints in 10 ms. */
  pace?: number
}

const QUESTIONS = /\x10\x04[\x01\x02\x04]/g
const HAVE_YOU_PRINTED = '\x1dr\x01'
const CUT = /^[^]*?\x1dV(\x01|B\x00)/

/** A network printer on this machine. Call `switchOff` when the test ends. */
export async function startPrinter(
  name = 'Counter',
  { answers = true, knowsOnlyStatus = false, atCut, buffer = Infinity, pace = Infinity }: Model = {},
) {
  const jobs: string[] = []
  const torn: string[] = []
  const sockets = new Set<Socket>()
  let refusalsLeft = 0
  let dropsLeft = 0
  let connections = 0
  /** For how many bytes of text it is enough. */
  let paper = Infinity
  let isOpen = false
  let tick: ReturnType<typeof setInterval> | undefined

  const status = (question: number) => {
    const isEmpty = paper <= 0
    if (question === 1) return 0x12 + (isEmpty || isOpen ? 0x08 : 0)
    if (question === 2) return 0x12 + (isOpen ? 0x04 : 0) + (isEmpty ? 0x20 : 0)
    return 0x12 + (isEmpty ? 0x60 : 0)
  }

  function serve(socket: Socket) {
    let unprinted = ''
    let page = ''
    let hasEnded = false
    let hasHungUp = false
    const finishPage = () => {
      if (page) jobs.push(page)
      page = ''
    }
    function hangUpAtCut(): boolean {
      const slip = CUT.exec(page)?.[0]
      if (!slip) return false
      hasHungUp = true
      page = slip
      unprinted = ''
      finishPage()
      if (atCut === 'ends') socket.end()
      else socket.resetAndDestroy()
      return true
    }
    function print() {
      for (let left = pace; unprinted && left > 0 && paper > 0 && !isOpen; left--) {
        if (unprinted.startsWith(HAVE_YOU_PRINTED)) {
          unprinted = unprinted.slice(HAVE_YOU_PRINTED.length)
          if (!answers || knowsOnlyStatus) continue
          finishPage()
          socket.write(Buffer.from([0]))
          continue
        }
        if (pace === Infinity && paper === Infinity) {
          const end = unprinted.indexOf(HAVE_YOU_PRINTED)
          const text = end > 0 ? unprinted.slice(0, end) : unprinted
          page += text
          unprinted = unprinted.slice(text.length)
          if (atCut && hangUpAtCut()) return
          continue
        }
        page += unprinted[0]
        unprinted = unprinted.slice(1)
        paper--
        if (atCut && hangUpAtCut()) return
      }
      if (unprinted.length < buffer) socket.resume()
      if (!hasEnded || unprinted) return
      finishPage()
      socket.end()
    }
    socket.on('data', (chunk) => {
      if (hasHungUp) return
      // Real-time questions are answered as they come in, whatever stands before them.
      unprinted += chunk.toString('latin1').replace(QUESTIONS, (question) => {
        if (answers) socket.write(Buffer.from([status(question.charCodeAt(2))]))
        return ''
      })
      if (unprinted.length >= buffer) socket.pause()
      print()
    })
    socket.on('end', () => {
      hasEnded = true
      print()
    })
    socket.on('error', () => socket.destroy())
    socket.on('close', () => {
      sockets.delete(socket)
      // A register that hangs up leaves what it has sent.
      if (server.listening && !unprinted) finishPage()
    })
    sockets.add(socket)
    return { print, countOnPaper: () => page.length, tear: () => page && torn.push(page) && (page = '') }
  }

  const serving = new Set<ReturnType<typeof serve>>()
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    connections++
    if (refusalsLeft > 0) {
      refusalsLeft--
      socket.resetAndDestroy()
      return
    }
    if (dropsLeft > 0) {
      dropsLeft--
      // What comes first is a question.
      socket.once('data', () => socket.once('data', () => socket.resetAndDestroy()))
      socket.on('error', () => socket.destroy())
      return
    }
    serving.add(serve(socket))
  }).unref()
  const listen = (port: number) =>
    new Promise<void>((resolve) => {
      if (pace !== Infinity) tick = setInterval(() => serving.forEach(({ print }) => print()), 10).unref()
      server.listen(port, '127.0.0.1', resolve)
    })
  await listen(0)
  const { port } = server.address() as AddressInfo

  return {
    /** As `savePrinterConnection` and `printRawTextWithPrinter` take it. */
    record: {
      id: `net:127.0.0.1:${port}`,
      name,
      connectionType: 'Network' as const,
      ipAddress: '127.0.0.1',
      port: String(port),
      isConnected: true,
    },
    /** What is whole on paper, one character per byte. A job is here by the time its print resolves. */
    jobs,
    /** What it had begun when it was switched off. */
    torn,
    /** Refused ones too. */
    countConnections: () => connections,
    /** Resets the next connections without reading them; all of them by default. */
    refuse: (times = Infinity) => void (refusalsLeft = times),
    /** Takes the next connections, says nothing and breaks them off as soon as a text comes. */
    drop: (times: number) => void (dropsLeft = times),
    /** Paper for so many bytes; a new roll by default. */
    load(bytes = Infinity) {
      paper = bytes
      for (const { print } of serving) print()
    },
    /** Of a ticket, more than its head is on paper. */
    isHalfway: () => [...serving].some(({ countOnPaper }) => countOnPaper() > 120),
    isWaitingForPaper: () => paper <= 0,
    openCover: (isNowOpen: boolean) => void (isOpen = isNowOpen),
    /** What it has not printed is gone. */
    switchOff: () =>
      new Promise<void>((resolve) => {
        clearInterval(tick)
        server.close(() => resolve())
        for (const { tear } of serving) tear()
        serving.clear()
        for (const socket of sockets) socket.resetAndDestroy()
      }),
    switchOn: () => listen(port),
  }
}
