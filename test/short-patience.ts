import { patience } from '@/services/domain/printing/bridge/patience'

// A printer on this machine answers at once, or never.
Object.assign(patience, { connect: 1000, busy: 1500, answer: 300, mute: 50, silence: 1000 })
Object.assign(patience, { poll: 50, end: 200, retry: 100, longestRetry: 200 })
// What is told of the printers must not hang on how busy this machine is.
patience.toast = 60_000
