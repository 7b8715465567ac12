import type { ReactNode } from 'react'
import { createPortal } from 'react-dom'

/** More than that of any modal. */
const TOP = 10_000

/** In a browser a modal slides in with all that it holds, and its buttons pass beneath the finger. */
export const AboveAnimations = ({ children }: { children: ReactNode }) =>
  createPortal(
    <div style={{ position: 'fixed', left: 0, top: 0, zIndex: TOP }}>{children}</div>,
    document.body,
  )
