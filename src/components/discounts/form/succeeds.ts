import { showAlert } from '@/services/platform/device/alert'

/** False after an alert: the form then stays open with its entries. */
export const succeeds = (verb: 'create' | 'update' | 'delete', write: Promise<unknown>): Promise<boolean> =>
  write.then(
    () => true,
    () => {
      showAlert('Error', `Failed to ${verb} discount. Please try again.`)
      return false
    },
  )
