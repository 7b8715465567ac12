import { randomUUID } from '@/services/platform/device/random'

/** Stands for the time from one start of the app to the next. Work that another run has saved was cut off. */
export const thisRun = randomUUID()
