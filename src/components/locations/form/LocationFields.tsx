import { type Control, useWatch } from 'react-hook-form'

import { Button } from '@/components/ui/Button'
import { FormField } from '@/components/ui/form/FormField'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { showAlert } from '@/services/platform/device/alert'

import type { LocationFormValues } from './location-form'

const DESCRIPTION_LIMIT = 1024

interface FieldsProps {
  control: Control<LocationFormValues>
}

const explainBusinessName = () =>
  showAlert(
    'What is this?',
    'The location business name helps customers recognize your transactions and appears on receipts and reports.',
    [{ text: 'OK' }],
  )

export function BasicFields({ control }: FieldsProps) {
  const description = useWatch({ control, name: 'description' })
  return (
    <Section
      title="Basic information"
      description="Help customers recognize your transactions with your store's location, nickname and a brief description of your products or services."
    >
      <Column gap={0}>
        <Row>
          <Label kind="strong" fill>
            Location business name
          </Label>
          <Button compact variant="text" label="What is this?" onPress={explainBusinessName} />
        </Row>
        <FormField
          control={control}
          name="business_name"
          accessibilityLabel="Location business name"
          placeholder="Enter business name"
        />
      </Column>
      <FormField control={control} name="nickname" label="Location nickname" placeholder="Enter nickname" />
      <Label kind="caption" tone="muted">
        Your Location Business Name can be edited <Label kind="overline">up to 3 times every 12 months</Label>
        . Changing your Location Business Name does not count against your Business Name Change allowance. If
        you need to make a change outside of this window, please contact Support.
      </Label>
      <FormField
        control={control}
        name="description"
        label="Business description"
        placeholder="Describe your business"
        multiline
        numberOfLines={4}
        maxLength={DESCRIPTION_LIMIT}
        hint={`${description.length}/${DESCRIPTION_LIMIT}`}
      />
    </Section>
  )
}

export function AddressFields({ control }: FieldsProps) {
  return (
    <Section title="Business address">
      <FormField
        control={control}
        name="address_line_1"
        label="Address line 1"
        placeholder="Street address"
      />
      <FormField
        control={control}
        name="address_line_2"
        label="Address line 2"
        placeholder="Apartment, suite, etc. (optional)"
      />
      <FormField control={control} name="city" label="City" placeholder="City" />
      <Row>
        <FormField
          fill
          control={control}
          name="state_province"
          label="State/Province"
          placeholder="State or Province"
        />
        <FormField
          fill
          control={control}
          name="postal_code"
          label="ZIP code"
          placeholder="ZIP code"
          keyboardType="numeric"
        />
      </Row>
    </Section>
  )
}

export function ContactFields({ control }: FieldsProps) {
  return (
    <Section title="Contact information">
      <Row>
        <FormField
          fill
          control={control}
          name="email"
          label="Email"
          placeholder="Email address"
          keyboardType="email-address"
          autoCapitalize="none"
        />
        <FormField
          fill
          control={control}
          name="phone"
          label="Phone"
          placeholder="Phone number"
          keyboardType="phone-pad"
        />
      </Row>
    </Section>
  )
}
