/** The account's business, one `profiles` row. */
export interface BusinessProfile {
  /** The account's user id. */
  id: string
  username: string | null
  mobile_number: string | null
  business_name: string | null
  business_logo_path: string | null
  business_type: string | null
  location_type: string | null
  address_line_1: string | null
  address_line_2: string | null
  postal_code: string | null
  city: string | null
  /** The `id` of a row of `countries`; the currency follows from it. */
  country_id: string | null
  created_at: string | null
  updated_at: string | null
}
