import { countries, type Country } from '@/constants/countries'
import { useAppStore } from '@/store/useAppStore'

const findCountry = (wanted: string | null | undefined) => countries.find(({ id }) => id === wanted)

/** Where the business is, and its customers with it: a number without a country's code is dialled there. */
export const homeCountry = (): Country =>
  findCountry(useAppStore.getState().userProfile?.country_id) ?? findCountry('TZ')!
