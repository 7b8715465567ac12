const SITE = 'http://localhost:8080'

/** Only the app's own links and the web register on this machine: the link carries a session. */
function isAllowed(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, host, hostname, username } = new URL(address)
  if (protocol === 'zolva:') return host === 'callback'
  return protocol === 'http:' && !username && ['localhost', '127.0.0.1'].includes(hostname)
}

/** Where a mailed link leads: to the wanted address, else the page that asked, else the web register. */
export function chooseRedirect(wanted: string | null, referer: string | null): string {
  return [wanted, referer].find((address) => address && isAllowed(address)) ?? SITE
}
