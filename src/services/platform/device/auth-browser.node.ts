type Browser = (page: string, returnAddress: string) => Promise<string | null>

let browser: Browser = async () => null

/** Node has no browser. A test can bring one. */
export function attachBrowser(next: Browser): void {
  browser = next
}

export const openAuthSession: Browser = (page, returnAddress) => browser(page, returnAddress)
