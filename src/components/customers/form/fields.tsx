/*
 * Builds the parts that the short and the full customer form share: names, phone and email, the
 * marketing switch, and city with region. Each part is tied to the caller's form by `control`.
 * Only the contact fields carry rules, so the others never keep a form from being saved.
 */
import { type Control, useController } from 'react-hook-form'

import { FormField } from '@/components/ui/form/FormField'
import { SwitchField } from '@/components/ui/form/SwitchRow'
import { Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'

import { CountryCodePicker } from '../CountryCodePicker'
import { type CustomerFormValues, RULES } from './customer-form'

export interface FieldsProps {
  control: Control<CustomerFormValues>
  /** The short form names its fields by their placeholders alone. */
  isShort?: boolean
}

/**
 * `City` serves as placeholder in both forms and as label in the full one only.
 */
const named = (name: string, isShort?: boolean) => ({ placeholder: name, label: isShort ? undefined : name })

export function ContactFields({ control, isShort }: FieldsProps) {
  // The dialling code is a form value of its own with its own controller, because its picker sits
  // inside the phone field as a prefix. `toCustomerFields` joins code and number on saving.
  const { field: code } = useController({ control, name: 'code' })
  // One name picks both the value and its rule, so the two can't drift apart. A name without an
  // entry in `RULES` does not compile.
  const bound = (name: keyof typeof RULES) => ({ control, name, rules: RULES[name] })
  return (
    <>
      <Row>
        <FormField fill required {...bound('firstName')} {...named('First Name', isShort)} />
        <FormField fill required {...bound('lastName')} {...named('Last Name', isShort)} />
      </Row>
      <FormField
        {...bound('phone')}
        {...named('Phone Number', isShort)}
        keyboardType="phone-pad"
        prefix={<CountryCodePicker selectedCountryCode={code.value} onSelect={code.onChange} />}
      />
      <FormField
        {...bound('email')}
        {...named('Email Address', isShort)}
        keyboardType="email-address"
        autoCapitalize="none"
        autoCorrect={false}
      />
    </>
  )
}

export const MarketingSwitch = ({ control }: FieldsProps) => (
  <Section rows>
    <SwitchField control={control} name="isSubscribed" title="Subscribe to Email Marketing" />
  </Section>
)

export const TownFields = ({ control, isShort }: FieldsProps) => (
  <Row>
    <FormField fill control={control} name="city" {...named('City', isShort)} />
    <FormField fill control={control} name="region" {...named('Region', isShort)} />
  </Row>
)
