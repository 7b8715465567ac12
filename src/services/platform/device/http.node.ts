export { fetchWhole } from './http.web'
