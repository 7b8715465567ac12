import { showAlert } from '@/services/platform/device/alert'
import { isGone, messageOf } from '@/utils/errors'

/** False after an alert: the form then stays open with its entries. */
export const succeeds = (verb: 'create' | 'update' | 'delete', write: Promise<unknown>): Promise<boolean> =>
  write.then(
    () => true,
    (error) => {
      showAlert('Error', isGone(error) ? messageOf(error) : `Failed to ${verb} discount. Please try again.`)
      return false
    },
  )
