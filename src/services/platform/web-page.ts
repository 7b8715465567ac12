/**
 * The backend never answers with a page. A hotel's Wi-Fi does so until somebody has signed in to it, and a gateway whose
 * service is down: that is no answer, whatever its status says.
 */
export const isWebPage = ({ headers }: Response): boolean =>
  Boolean(headers.get('content-type')?.includes('text/html'))
