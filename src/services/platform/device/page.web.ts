import { endPage } from '../page-end'

// Before a page is loaded anew, the browser waits for `beforeunload` alone. Some browsers never send it.
for (const end of ['beforeunload', 'pagehide']) window.addEventListener(end, endPage)

/** Some servers answer with their start page for a file that is gone. */
const isMissingFile = ({ name, message }: Error) =>
  name === 'AsyncRequireError' || message.startsWith('Requiring unknown module')

/** After an update a file of the old build may be gone. React remembers that failure until the page is reloaded. */
export function loadPageAnewFor(error: Error): boolean {
  if (!isMissingFile(error)) return false
  window.location.reload()
  return true
}
