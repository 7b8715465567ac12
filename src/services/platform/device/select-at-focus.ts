/** For a text input whose text is to be typed over. */
export const selectAtFocus = { selectTextOnFocus: true }
