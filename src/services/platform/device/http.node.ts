export { fetchWhole } from './http.web'

/** As on Android, where that is what is measured. */
export const REQUESTS_AT_ONCE = Number(process.env.REQUESTS_AT_ONCE ?? Infinity)
