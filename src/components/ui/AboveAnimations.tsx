import type { ReactNode } from 'react'

/** What stays where it is drawn while its window slides in. Android already takes taps as if the window were in place. */
export const AboveAnimations = ({ children }: { children: ReactNode }) => children
