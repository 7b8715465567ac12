import { create } from 'zustand'

export interface OrderedDish {
  /** Its item, variation and options. */
  kind: string
  name: string
  quantity: number
}

/** The part of a ticket's line that stands on a slip. */
export interface SlipLine {
  id: string
  quantity: number
  note: string
}

/** A kitchen ticket that may not be on paper yet. */
export interface PrintJob {
  id: string
  /** The printer profile: it may get another printer while the job waits. */
  profileId: string
  ticketId: string
  /** For the cashier: the ticket's name and its departments. */
  title: string
  /** The same for a request and its repetition. */
  signature: string
  text: string
  /** How many of its dishes the whole ticket had then, earlier rounds included. */
  ordered?: OrderedDish[]
  /** What is new since the slips before it. */
  lines?: SlipLine[]
  /** What was taken off the ticket since. */
  fewer?: string[]
  /** Some or all of it may be on paper. */
  isSent: boolean
  createdAt: string
  /** Why it waits; missing while nothing is wrong. */
  reason?: string
  /** Its printer was not ready at once: the ticket may have changed since. */
  hasWaited?: boolean
  /** A printer that did not say whether it has printed the job. It does not get it again unless somebody says so. */
  doubtfulPrinterId?: string
}

/** The oldest first. The printing service also saves them on the device. */
export const usePrintJobsStore = create(() => ({ jobs: [] as PrintJob[] }))
