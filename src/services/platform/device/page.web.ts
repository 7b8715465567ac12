import { endPage } from '../page-end'

window.addEventListener('pagehide', endPage)

/** Some servers answer with their first page for a file that is gone. */
const isMissingFile = ({ name, message }: Error) =>
  name === 'AsyncRequireError' || message.startsWith('Requiring unknown module')

/** React keeps the failure for as long as the page lives. */
export function loadPageAnewFor(error: Error): boolean {
  if (!isMissingFile(error)) return false
  window.location.reload()
  return true
}
