/** Such as "Windows browser 3F2A". The end tells it from the shop's other browsers. */
export const nameBrowser = (system: string | null, id: string | null): string =>
  `${system || 'Web'} browser ${id?.slice(0, 4).toUpperCase() ?? ''}`.trim()
