// When a download breaks off, Expo's global `fetch` returns the part that came. When it stalls, it waits for ever,
// also after an abort. This one, on React Native's XMLHttpRequest, returns the whole body or fails. It can go when
// Expo's `text()` rejects for a body that did not end.
export { fetch as fetchWhole } from 'whatwg-fetch'

/** Android's HTTP client sends this many to one host at a time. The others wait in their order. */
export const REQUESTS_AT_ONCE = 5
