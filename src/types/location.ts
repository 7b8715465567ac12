import type { Database } from './database'

/** A place of business of one owner, one `pos_locations` row. */
export type Location = Database['public']['Tables']['pos_locations']['Row']
export type NewLocation = Omit<Database['public']['Tables']['pos_locations']['Insert'], 'user_id'>
export type LocationChanges = Database['public']['Tables']['pos_locations']['Update']
