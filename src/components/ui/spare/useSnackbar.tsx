import { useState } from 'react'
import { createStore, useStore } from 'zustand'
import { Snackbar, type SnackbarAction, type SnackbarType } from '@/components/ui/spare/Snackbar'

interface SnackbarState {
  visible: boolean
  message: string
  type: SnackbarType
  action?: SnackbarAction
}

/** A snackbar of one screen: the screen draws `SnackbarComponent` and calls the rest. */
export const useSnackbar = () => useState(createSnackbar)[0]

function createSnackbar() {
  const store = createStore<SnackbarState>(() => ({ visible: false, message: '', type: 'info' }))

  const showSnackbar = (
    message: string,
    { type = 'info', action }: Partial<Pick<SnackbarState, 'type' | 'action'>> = {},
  ) => store.setState({ visible: true, message, type, action })

  const hideSnackbar = () => store.setState({ visible: false })

  // Made once: a component made anew by each draw of the screen would restart its entrance and its time.
  function SnackbarComponent() {
    return <Snackbar {...useStore(store)} onDismiss={hideSnackbar} />
  }

  return { showSnackbar, hideSnackbar, SnackbarComponent }
}
