/** Stands for "no department" wherever departments are chosen. */
export const UNCATEGORIZED_ID = '__uncategorized__'
