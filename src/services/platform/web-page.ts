/**
 * The backend never answers with a web page. A hotel's Wi-Fi does, until somebody signs in to it, and so does a
 * gateway whose service is down. Whatever the status says, that counts as no answer.
 */
export const isWebPage = ({ headers }: Response): boolean =>
  Boolean(headers.get('content-type')?.includes('text/html'))
