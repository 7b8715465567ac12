import { type QueryKey, useMutation } from '@tanstack/react-query'

import { showToast } from '@/services/domain/app-functions'
import type { ToastText } from '@/services/platform/device/toast'
import { queryClient } from '@/services/platform/query-client'
import { isGone, messageOf } from '@/utils/errors'

/** What a cached value becomes until the write has answered; undefined takes it away. */
export interface Anticipation {
  key: QueryKey
  change: (cached: never) => unknown
}

interface Write<Input, Answer> {
  write: (input: Input) => Promise<Answer>
  /**
   * True where writing twice does no harm: a write without an answer is then tried again. Not for an insert, which may
   * have been stored, unless its id was made beforehand.
   */
  isRepeatable?: boolean
  /** Shown at once, and taken back when the write fails. Only for entries that have a value. */
  anticipate?: (input: Input) => Anticipation[]
  /** What is stale afterwards. */
  refresh?: QueryKey[] | ((answer: Answer, input: Input) => QueryKey[])
  /** Puts the answer into the cache, or tells others of it. */
  onDone?: (answer: Answer, input: Input) => void
  /** After the last attempt. */
  onFailed?: (error: Error) => void
  /** Toasts. */
  success?: ToastText | ((answer: Answer, input: Input) => ToastText | undefined)
  failure?: ToastText | ((error: Error) => ToastText | undefined)
}

async function apply(anticipations: Anticipation[]) {
  // An answer fetched before the change must not overwrite it.
  await Promise.all(anticipations.map(({ key }) => queryClient.cancelQueries({ queryKey: key, exact: true })))
  return anticipations.flatMap(({ key, change }) => {
    const cached = queryClient.getQueryData(key)
    if (cached == null) return []
    const next = change(cached as never)
    if (next === undefined) queryClient.removeQueries({ queryKey: key, exact: true })
    else queryClient.setQueryData(key, next)
    return [{ key, cached }]
  })
}

/** Cancels reads under way: they may be older than the write, whose outcome is shown already. */
const refreshAll = (keys: QueryKey[]) =>
  keys.forEach((queryKey) => void queryClient.invalidateQueries({ queryKey }, { cancelRefetch: true }))

/** The one way for a screen to write: a service call, what to refresh, what to say. */
export function useWrite<Input = void, Answer = unknown>(options: Write<Input, Answer>) {
  const { write, isRepeatable, anticipate, refresh = [], onDone, onFailed, success, failure } = options
  return useMutation({
    mutationFn: (input: Input) => write(input),
    ...(!isRepeatable && { retry: false }),
    onMutate: (input) => apply(anticipate?.(input) ?? []),
    onSuccess(answer, input) {
      onDone?.(answer, input)
      refreshAll(typeof refresh === 'function' ? refresh(answer, input) : refresh)
      const text = typeof success === 'function' ? success(answer, input) : success
      if (text) showToast(text)
    },
    onError(error, _input, before = []) {
      for (const { key, cached } of before) queryClient.setQueryData(key, cached)
      onFailed?.(error)
      console.error('[Write] Failed:', error)
      // The record was deleted elsewhere, but the lists still show it.
      if (isGone(error) && typeof refresh !== 'function') refreshAll(refresh)
      const told = typeof failure === 'function' ? failure(error) : failure
      const text = isGone(error) ? messageOf(error) : told
      if (text) showToast(text, true)
    },
  })
}

export const merging = (key: QueryKey, fields: object): Anticipation => ({
  key,
  change: (value: object) => ({ ...value, ...fields }),
})

export const removing = (key: QueryKey): Anticipation => ({ key, change: () => undefined })

/** For services that answer a failure with false. */
export async function orFail(answer: Promise<boolean>, message: string): Promise<true> {
  if (!(await answer)) throw new Error(message)
  return true
}

/** The input of a write that changes one record through `update(id, edit)`: what a form has changed of it. */
export interface RecordEdit<Update extends (id: string, edit: never) => unknown> {
  id: string
  edit: Parameters<Update>[1]
}

/** The input of a write that changes one record through `update(id, data)`. */
export interface Change<Update extends (id: string, data: never) => unknown> {
  id: string
  data: Parameters<Update>[1]
}
