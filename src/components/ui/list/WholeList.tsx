import { FlashList, type FlashListProps } from '@shopify/flash-list'
import { useLayoutEffect, useState } from 'react'
import { createStore, useStore } from 'zustand'

/**
 * FlashList 2.0 notes its rows while it is drawn, and fails at the next drawing when React gives up the one at hand, as
 * it does with a deferred search at each further key. So new rows come from a store: React draws those in one go.
 */
export function WholeList<Row>({ data, stickyHeaderIndices, ...list }: FlashListProps<Row>) {
  const [store] = useState(() => createStore(() => ({ data, stickyHeaderIndices })))
  useLayoutEffect(
    () => store.setState({ data, stickyHeaderIndices }, true),
    [store, data, stickyHeaderIndices],
  )
  return <FlashList {...list} {...useStore(store)} />
}
