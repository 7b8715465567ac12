/**
 * Where tiles and redirects may lead. A screen that is not listed is offered nowhere: whoever adds one adds its
 * route here.
 */
export const SCREENS: string[] = []
