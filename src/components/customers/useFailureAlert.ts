import { useEffect } from 'react'

import { showAlert } from '@/services/platform/device/alert'

/** Tells of a failed read once, however often it fails in a row. */
export function useFailureAlert(hasFailed: boolean, message: string): void {
  useEffect(() => {
    if (hasFailed) showAlert('Error', message)
  }, [hasFailed, message])
}
