import { create } from 'zustand'

export interface OrderedDish {
  /** Its item, variation and options. */
  kind: string
  name: string
  quantity: number
}

/** So much of a ticket's line, as it is on a slip. */
export interface SlipLine {
  id: string
  quantity: number
  note: string
}

/** A kitchen ticket that is not on paper yet, as far as is known. */
export interface PrintJob {
  id: string
  /** Of the printer profile: another printer may be given to it while the job waits. */
  profileId: string
  ticketId: string
  /** For the cashier: the ticket's name and its departments. */
  title: string
  /** What tells a request from its repetition. */
  signature: string
  text: string
  /** How much of its dishes was on the ticket then, earlier rounds included. */
  ordered?: OrderedDish[]
  /** What it has that no slip before it had. */
  lines?: SlipLine[]
  /** What is fewer by now. */
  fewer?: string[]
  /** Some or all of it may be on paper. */
  isSent: boolean
  createdAt: string
  /** Why it waits; missing while nothing is wrong. */
  reason?: string
  /** Its printer was not ready at once: the ticket may have changed since. */
  hasWaited?: boolean
  /** A printer that is not given it again unless somebody says so. */
  heldFrom?: string
}

/** The oldest first. What is kept of them on the device is up to those who print them. */
export const usePrintJobsStore = create(() => ({ jobs: [] as PrintJob[] }))
