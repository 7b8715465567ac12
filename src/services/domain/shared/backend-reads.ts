import { idsPerRequest, readAllPages } from '@/services/platform/paged-read'
import { supabase } from '@/services/platform/supabase'
import { codeOf, isNoAnswer } from '@/utils/errors'
import { withTimeLimit } from '@/utils/time'

import { requireOwner } from './owner'

// How services ask the backend

export const requireUserId = (): Promise<string> => requireOwner('User not authenticated')

/** `readAllPages` for a read that throws the backend's error. */
export async function readAll<Row>(makeQuery: Parameters<typeof readAllPages<Row>>[0]): Promise<Row[]> {
  const { data, error } = await readAllPages(makeQuery)
  if (error) throw error
  return data
}

const USING_COPIES = 'The copies on this device answer for the backend:'

/** What the backend answers or, when it fails, the copies on this device. Without copies, the failure is thrown. */
export async function orCopies<Row>(
  fetching: Promise<Row[]>,
  readCopies: () => Promise<Row[]>,
): Promise<Row[]> {
  try {
    return await fetching
  } catch (error) {
    const copies = await readCopies()
    // An empty list would say that nothing exists.
    if (copies.length === 0) throw error
    console.warn(USING_COPIES, error)
    return copies
  }
}

const patienceMs = 2000

/**
 * `orCopies` where a cashier may be waiting: when the backend is slow, copies, if there are any, answer first. Null
 * from the backend stands for a failure that is not thrown.
 */
export async function preferFetched<Row>(
  fetching: Promise<Row[] | null>,
  readCopies: () => Promise<Row[]>,
): Promise<Row[]> {
  const inTime = await withTimeLimit(fetching, patienceMs, () => null).catch((error) => {
    console.warn(USING_COPIES, error)
    return null
  })
  if (inTime) return inTime
  const copies = await readCopies()
  return copies.length > 0 ? copies : ((await fetching) ?? copies)
}

/** Runs a request for as many ids at a time as fit into one, and returns all answers. */
export async function forIdsInTurn<Answer>(
  ids: readonly string[],
  request: (some: string[]) => PromiseLike<Answer>,
): Promise<Answer[]> {
  const answers: Answer[] = []
  for (let start = 0; start < ids.length; start += idsPerRequest) {
    answers.push(await request(ids.slice(start, start + idsPerRequest)))
  }
  return answers
}

/** Tries once more when no answer came. Whatever is created has its id, so that this stores it once. */
export async function retryWithoutAnswer<Answer>(create: () => PromiseLike<Answer>): Promise<Answer> {
  try {
    return await create()
  } catch (error) {
    if (!isNoAnswer(error)) throw error
    return create()
  }
}

/** For a record made in several steps. When one fails, the record is deleted, so that the next try can start anew. */
export async function createWhole<Made>(
  table: 'pos_modifier_groups' | 'pos_taxes',
  id: string,
  create: () => Promise<Made>,
  isRepeat = false,
): Promise<Made> {
  try {
    return await create()
  } catch (error) {
    const { error: deletionError } = await supabase.from(table).delete().eq('id', id)
    if (deletionError) console.error(`${table} ${id} may stay incomplete:`, deletionError)
    // An earlier try, whose answer was lost, had stored the record. It has just been deleted.
    else if (!isRepeat && codeOf(error) === '23505') return createWhole(table, id, create, true)
    throw error
  }
}
