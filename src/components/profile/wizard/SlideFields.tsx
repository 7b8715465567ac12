import type { ComponentType, ReactNode } from 'react'
import { StyleSheet } from 'react-native'

import { CheckRow } from '@/components/ui/form/CheckRow'
import { Field, type FieldProps, PressField } from '@/components/ui/form/Field'
import { TextField } from '@/components/ui/form/TextField'
import { Column, Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { countries } from '@/constants/countries'
import { useIsTablet } from '@/hooks/layout/useIsTablet'

import { Flag } from './Flag'
import { PHYSICAL } from './profile-form'
import { SecurityCard } from './SecurityCard'
import { BUSINESS_TYPES, LOCATION_TYPES, type Slide, type TypeCard } from './slides'
import type { WizardForm } from './useWizardForm'

interface FieldsProps {
  form: WizardForm
  onChooseCountry: () => void
}

const FIELDS: Record<Slide['field'], ComponentType<FieldsProps>> = {
  intro: SecurityCard,
  username: OwnerFields,
  businessName: BusinessFields,
  businessAddress: LocationFields,
  ownerPasscode: PasscodeFields,
}

export function SlideFields({ slide, ...props }: FieldsProps & { slide: Slide }) {
  const Fields = FIELDS[slide.field]
  return <Fields {...props} />
}

function OwnerFields({ form, onChooseCountry }: FieldsProps) {
  const code = form.values.country_id
  const country = countries.find(({ id }) => id === code)
  return (
    <>
      <TextField required label="Full Name" autoCapitalize="words" {...form.bind('username')} />
      <PressField
        label="Country"
        leading={country && <Flag code={country.flag} />}
        text={country?.name ?? code}
        error={form.errors.country_id}
        onPress={onChooseCountry}
      />
      <TextField
        required
        selectTextOnFocus
        label="Mobile Number"
        keyboardType="number-pad"
        autoCapitalize="none"
        autoCorrect={false}
        autoComplete="tel"
        {...form.bind('mobileNumber')}
      />
    </>
  )
}

function BusinessFields({ form }: FieldsProps) {
  return (
    <>
      <TypeCards
        label="What kind of business do you run?"
        cards={BUSINESS_TYPES}
        chosen={form.values.businessType}
        error={form.errors.businessType}
        onChoose={form.selectBusinessType}
      />
      <TextField
        required
        label="Business Name"
        accessibilityLabel="Business name"
        placeholder="Business name"
        autoCapitalize="words"
        {...form.bind('businessName')}
      />
    </>
  )
}

function LocationFields({ form }: FieldsProps) {
  const fill = useIsTablet()
  const Pair: ComponentType<{ gap: 'lg'; children: ReactNode }> = fill ? Row : Column
  return (
    <>
      <TypeCards
        label="Location type"
        cards={LOCATION_TYPES}
        chosen={form.values.locationType}
        error={form.errors.locationType}
        onChoose={form.selectLocationType}
      />
      {form.values.locationType === PHYSICAL && (
        <>
          <Pair gap="lg">
            <TextField required fill={fill} label="Address line 1" {...form.bind('addressLine1')} />
            <TextField
              fill={fill}
              label="Address line 2"
              autoCorrect={false}
              {...form.bind('addressLine2')}
            />
          </Pair>
          <Pair gap="lg">
            <TextField required fill={fill} label="City" autoCapitalize="words" {...form.bind('city')} />
            <TextField
              required
              fill={fill}
              label="Postal Code"
              autoCapitalize="characters"
              autoCorrect={false}
              {...form.bind('postalCode')}
            />
          </Pair>
        </>
      )}
    </>
  )
}

function PasscodeFields({ form }: FieldsProps) {
  const passcode = {
    secureTextEntry: true,
    keyboardType: 'number-pad',
    autoComplete: 'off',
    importantForAutofill: 'no',
    style: styles.passcode,
  } as const
  return (
    <>
      <TextField
        {...passcode}
        label="Owner Passcode"
        accessibilityLabel="Owner passcode"
        {...form.bind('ownerPasscode')}
      />
      <TextField
        {...passcode}
        label="Confirm Passcode"
        accessibilityLabel="Confirm owner passcode"
        hint="Choose a PIN your team cannot easily guess. You can update this later under Settings, Security."
        {...form.bind('ownerPasscodeConfirmation')}
      />
    </>
  )
}

interface TypeCardsProps extends FieldProps {
  cards: TypeCard[]
  chosen: string
  onChoose: (name: string) => void
}

function TypeCards({ cards, chosen, onChoose, ...field }: TypeCardsProps) {
  return (
    <Field {...field}>
      <Section rows>
        {cards.map(({ name, description, icon }) => (
          <CheckRow
            key={name}
            role="radio"
            icon={icon}
            title={name}
            subtitle={description}
            isChecked={name === chosen}
            isSelected={name === chosen}
            onPress={() => onChoose(name)}
          />
        ))}
      </Section>
    </Field>
  )
}

const styles = StyleSheet.create({
  passcode: { fontSize: 18, letterSpacing: 8, fontVariant: ['tabular-nums'] },
})
