/*
 * Lists the wizard's slides in the order they are shown, and the cards offered for the business
 * and location types. Each slide names the form fields that must pass before the user moves on.
 * listSlides drops the passcode slide for an existing business, which leaves four slides instead
 * of five. The texts and icons are plain data; the rules behind the checked names live with the
 * form.
 */
import type { GlyphName } from '@/components/ui/glyph'

import { type FieldName, MOBILE, PHYSICAL } from './profile-form'

export interface Slide {
  /**
   * Identifies the slide, though one slide may check several fields, or none as the intro does.
   */
  field: 'intro' | 'username' | 'businessName' | 'businessAddress' | 'ownerPasscode'
  title: string
  description?: string
  /** Must pass before the next slide comes. */
  checked: FieldName[]
}

const SLIDES: Slide[] = [
  {
    field: 'intro',
    title: 'Welcome to Zolva',
    description: "Let's set up your business workspace in just a few quick steps.",
    checked: [],
  },
  {
    field: 'username',
    title: 'Personal Information',
    description: 'Tell us a bit about yourself to secure your owner account.',
    checked: ['username', 'country_id', 'mobileNumber'],
  },
  {
    field: 'businessName',
    title: 'Business Details',
    description: "Select what kind of business you operate and what it's named.",
    checked: ['businessType', 'businessName'],
  },
  {
    field: 'businessAddress',
    title: 'Business Location',
    checked: ['locationType', 'addressLine1', 'city', 'postalCode'],
  },
  {
    field: 'ownerPasscode',
    title: 'Owner Passcode',
    description: 'Create a 4-digit PIN for privileged POS actions and reports.',
    checked: ['ownerPasscode', 'ownerPasscodeConfirmation'],
  },
]

/** The owner of an existing business has a passcode already. */
export const listSlides = (isNewBusiness: boolean): Slide[] =>
  SLIDES.filter(({ field }) => isNewBusiness || field !== 'ownerPasscode')

/**
 * One selectable card; its name is both the text shown and the value put in the form.
 */
export interface TypeCard {
  /** What is stored. */
  name: string
  description: string
  icon: GlyphName
}

export const BUSINESS_TYPES: TypeCard[] = [
  { name: 'Retail', description: 'Shops, boutiques, & general merchandise', icon: 'pricetag-outline' },
  { name: 'Restaurant', description: 'Dine-in, cafes, & full-service food', icon: 'restaurant-outline' },
  { name: 'Fast food', description: 'Takeout, bakeries, & quick service', icon: 'fast-food-outline' },
  { name: 'Services', description: 'Salons, spas, & professional services', icon: 'cut-outline' },
  { name: 'Others', description: 'All other specialized businesses', icon: 'grid-outline' },
]

/**
 * The names are the shared constants because the address rule and toRecord compare against these
 * exact strings.
 */
export const LOCATION_TYPES: TypeCard[] = [
  { name: PHYSICAL, description: 'A brick-and-mortar storefront or office', icon: 'business-outline' },
  { name: MOBILE, description: 'A traveling business, food truck, or popup', icon: 'car-outline' },
]
