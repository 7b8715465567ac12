// Expo's global `fetch` answers a broken download with the bytes it has, and waits for a stalled body for ever, also
// after an abort. This one, on React Native's XMLHttpRequest, answers with the whole body or fails. It can go when
// Expo's `text()` rejects for a body that did not end.
export { fetch as fetchWhole } from 'whatwg-fetch'

/** Android's HTTP client sends so many to one host. The others wait, in their order. */
export const REQUESTS_AT_ONCE = 5
