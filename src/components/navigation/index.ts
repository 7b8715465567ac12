export { SCREENS } from './screens'
