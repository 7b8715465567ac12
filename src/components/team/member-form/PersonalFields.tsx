/*
 * Lays out a member's name and contact fields in two pairs, side by side on a tablet and one below
 * the other elsewhere. The values live in the form behind `control`; the only lock here is the one
 * on the e-mail address.
 */
import type { Control } from 'react-hook-form'

import { FormField } from '@/components/ui/form/FormField'
import { Column, Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { useIsTablet } from '@/hooks/layout/useIsTablet'

import type { MemberFormValues } from './values'

interface PersonalFieldsProps {
  control: Control<MemberFormValues>
  /** A member's PIN is mailed to the member's address. */
  isEmailLocked: boolean
}

export function PersonalFields({ control, isEmailLocked }: PersonalFieldsProps) {
  const isTablet = useIsTablet()
  // The two layouts are different components, so React mounts the fields anew when one takes the
  // place of the other. Anything that must outlast this belongs in the form, not in a field.
  const Pair = isTablet ? Row : Column
  // Spread first in each field, so that a prop written after it wins.
  const field = { control, fill: isTablet, autoCorrect: false }
  return (
    <Section title="Personal information">
      <Pair>
        <FormField
          {...field}
          name="preferred_name"
          label="Preferred name"
          required
          placeholder="John"
          autoCapitalize="words"
        />
        <FormField
          {...field}
          name="last_name"
          label="Last name (optional)"
          placeholder="Doe"
          autoCapitalize="words"
        />
      </Pair>
      <Pair>
        <FormField
          {...field}
          name="mobile_number"
          label="Phone number"
          placeholder="+255 700 000 000"
          keyboardType="phone-pad"
        />
        <FormField
          {...field}
          name="email"
          label="Email address"
          placeholder="john@example.com"
          keyboardType="email-address"
          autoCapitalize="none"
          editable={!isEmailLocked}
        />
      </Pair>
    </Section>
  )
}
