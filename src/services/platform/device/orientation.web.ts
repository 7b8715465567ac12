/** A browser window has the shape that its user gives it. */
export const lockOrientation = async (_orientation: 'landscape' | 'portrait'): Promise<void> => undefined
