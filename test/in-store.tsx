import type { ReactNode } from 'react'
import { Provider } from 'react-redux'
import { store } from '@/store/app-state'

/** Options of `render` and `renderHook` for what reads the theme. */
export const inStore = {
  wrapper: ({ children }: { children: ReactNode }) => <Provider store={store}>{children}</Provider>,
}
