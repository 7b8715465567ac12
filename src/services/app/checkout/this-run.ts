import { randomUUID } from '@/services/platform/device/random'

/** Of the app, from one start to the next. What another run has kept was cut off, and nobody works on it any more. */
export const thisRun = randomUUID()
