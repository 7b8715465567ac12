/*
 * Shows NotFoundScreen for an address that no route matches.
 */
import { NotFoundScreen } from '@/components/startup/NotFoundScreen'

export default NotFoundScreen
