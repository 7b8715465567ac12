/** What this app is called in the activity feed and in the broadcasts of administrators. */
export const THIS_APP = 'zolva-point-of-sale'
export const ADMIN_APP = 'dunox-admin'

export const DEFAULT_CHANNEL = 'default'

/** In turn, milliseconds of waiting and of vibrating. */
export const VIBRATION_PATTERNS = { short: [0, 200], long: [0, 600, 200, 600] }
