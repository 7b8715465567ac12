// Chromium writes `localStorage` to the disk once a minute. When the power goes, that minute is lost: the payment that
// a phone was asked for, the paid parts of a split, a new sign-in. So each change also goes into a copy in IndexedDB,
// which has it on the disk at once, and a start takes what is newer.
import { withTimeLimit } from '@/utils/time'

import { createTaskQueue } from './task-queue'

/** Without the copy the register starts with what `localStorage` has. A disk is busy when the power is back. */
const PATIENCE_MS = 30_000

/** The time of the last change, in both places. It only grows, even when the clock is set back. */
const STAMP = 'settings-changed-at'
const readStamp = (text: unknown) => Number(text) || 0

const answerOf = <T>(request: IDBRequest<T>) =>
  new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

let copy: IDBDatabase | undefined
/** The app has read the settings. */
let isStarted = false
/** Keys whose values the copy does not have yet. */
const changed = new Set<string>()
const inTurn = createTaskQueue()
const warn = (error: unknown) => console.warn('Settings may be lost when the power goes:', error)

/** What is refused is written with the next change, so that the copy never lacks one that is older than its stamp. */
async function writeChanges(): Promise<void> {
  if (!copy || changed.size === 0) return
  const keys = [...changed]
  changed.clear()
  try {
    const transaction = copy.transaction('values', 'readwrite', { durability: 'strict' })
    const values = transaction.objectStore('values')
    for (const key of keys) {
      const text = localStorage.getItem(key)
      if (text === null) values.delete(key)
      else values.put(text, key)
    }
    await new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve()
      transaction.onabort = () => reject(transaction.error)
    })
  } catch (error) {
    for (const key of keys) changed.add(key)
    throw error
  }
}

function noteChange(key: string): void {
  const stamp = Math.max(Date.now(), readStamp(localStorage.getItem(STAMP)) + 1)
  localStorage.setItem(STAMP, String(stamp))
  changed.add(key).add(STAMP)
  inTurn(writeChanges).catch(warn)
}

async function takeWhatIsNewer(): Promise<void> {
  const opening = indexedDB.open('settings')
  opening.onupgradeneeded = () => void opening.result.createObjectStore('values')
  const database = await answerOf(opening)
  const values = database.transaction('values').objectStore('values')
  const [keys, texts] = await Promise.all([answerOf(values.getAllKeys()), answerOf(values.getAll())])
  const kept = new Map(keys.map((key, index) => [String(key), String(texts[index])]))
  if (!isStarted && readStamp(kept.get(STAMP)) > readStamp(localStorage.getItem(STAMP))) {
    localStorage.clear()
    for (const [key, text] of kept) localStorage.setItem(key, text)
  }
  copy = database
  // The last page may have ended before its last changes were in the copy.
  for (const key of [...kept.keys(), ...Object.keys(localStorage)])
    if (localStorage.getItem(key) !== (kept.get(key) ?? null)) changed.add(key)
  inTurn(writeChanges).catch(warn)
}

/** Starts the app, whose stores read their values while its modules are loaded. */
export function whenSettingsAreThere(start: () => void): void {
  void withTimeLimit(inTurn(takeWhatIsNewer), PATIENCE_MS, () => undefined)
    .catch(warn)
    .then(() => {
      isStarted = true
      start()
    })
}

/** Throws where the browser has no `localStorage`, or no room in it. */
export const lastingStorage = {
  getItem: (key: string) => localStorage.getItem(key),
  setItem(key: string, text: string) {
    localStorage.setItem(key, text)
    noteChange(key)
  },
  removeItem(key: string) {
    localStorage.removeItem(key)
    noteChange(key)
  },
  getAllKeys: () => Object.keys(localStorage),
}
