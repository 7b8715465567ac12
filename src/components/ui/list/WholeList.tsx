import { FlashList, type FlashListProps } from '@shopify/flash-list'
import { useLayoutEffect, useState } from 'react'
import { createStore, useStore } from 'zustand'

/**
 * FlashList 2.0 fails when React gives up a drawing half-way, as it does with a deferred search at each further key.
 * So new rows come from a store: React draws those in one go.
 */
export function WholeList<Row>({ data, stickyHeaderIndices, ...list }: FlashListProps<Row>) {
  const [store] = useState(() => createStore(() => ({ data, stickyHeaderIndices })))
  useLayoutEffect(
    () => store.setState({ data, stickyHeaderIndices }, true),
    [store, data, stickyHeaderIndices],
  )
  return <FlashList {...list} {...useStore(store)} />
}
