export { fetchWhole } from './http.web'

/** No limit, unless a measurement sets Android's. */
export const REQUESTS_AT_ONCE = Number(process.env.REQUESTS_AT_ONCE ?? Infinity)
