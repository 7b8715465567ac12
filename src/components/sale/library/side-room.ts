/** Everything on the screen begins at the same distance from its edge, the cards of the grid too. */
export const sideRoom = (isTablet: boolean): number => (isTablet ? 18 : 12)
