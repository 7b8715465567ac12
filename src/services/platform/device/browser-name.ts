/** "Windows browser 3F2A": the end tells it from the others of the shop. */
export const nameBrowser = (system: string | null, id: string | null): string =>
  `${system || 'Web'} browser ${id?.slice(0, 4).toUpperCase() ?? ''}`.trim()
