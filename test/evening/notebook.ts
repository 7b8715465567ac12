import type { Deed, Kind, Units, Wording } from './ledger'
import type { Station } from './station'

export interface Charge {
  by: string
  ticketId: string
  units: Units
  /** Of these, what went from the cart to the guest without a save, and may be on no ticket. */
  neverSaved: Units
  /** The waiter was told that it is recorded. */
  isSure: boolean
}

/** What has happened so far: as a story to be read, and as deeds to be checked. */
export function createNotebook() {
  const story: string[] = []
  const deeds: Deed[] = []
  const wordings: Wording[] = []
  const charges: Record<string, Charge> = {}
  /** Each part may get a note of its own. */
  const splitKinds = new Set<Kind>()
  const numbers = new Map<string, number>()

  const notebook = {
    story,
    deeds,
    wordings,
    charges,
    splitKinds,
    step: 0,

    tell: (words: string) => void story.push(`${String(notebook.step).padStart(3)} ${words}`),

    /** Names change, and several tickets may have the same. */
    labelOf({ id, name }: { id: string; name: string }): string {
      if (!numbers.has(id)) numbers.set(id, numbers.size + 1)
      return `${name} [${numbers.get(id)}]`
    },

    noteUnits({ name: by }: Station, units: Units, deed: Omit<Deed, 'by' | 'kind' | 'count' | 'until'>) {
      for (const [kind, count] of Object.entries(units))
        deeds.push({ ...deed, by, kind, count, until: Infinity })
    },

    noteText({ name: by }: Station, wording: Omit<Wording, 'by' | 'until'>) {
      wordings.push({ ...wording, by, until: Infinity })
    },

    /** The backend has heard of all that the register did. */
    noteHeard({ name }: Station) {
      for (const span of [...deeds, ...wordings])
        if (span.by === name && span.until === Infinity) span.until = notebook.step
    },
  }
  return notebook
}

export type Notebook = ReturnType<typeof createNotebook>
