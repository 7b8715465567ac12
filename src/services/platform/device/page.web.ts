import { endPage } from '../page-end'

window.addEventListener('pagehide', endPage)

/** Some servers answer with their start page for a file that is gone. */
const isMissingFile = ({ name, message }: Error) =>
  name === 'AsyncRequireError' || message.startsWith('Requiring unknown module')

/** After an update a file of the old build may be gone. React remembers that failure until the page is reloaded. */
export function loadPageAnewFor(error: Error): boolean {
  if (!isMissingFile(error)) return false
  window.location.reload()
  return true
}
