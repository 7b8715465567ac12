import { FormField } from '@/components/ui/form/FormField'
import type { GlyphName } from '@/components/ui/glyph'
import { Icon } from '@/components/ui/Icon'

import type { ProfileEditor } from './useProfileEditor'

export function DetailFields({ editor, withIcons }: { editor: ProfileEditor; withIcons?: boolean }) {
  const { control, formState } = editor.form
  const { defaultValues: stored } = formState
  const icon = (name: GlyphName) => withIcons && <Icon name={name} tone="muted" />
  return (
    <>
      <FormField
        control={control}
        name="username"
        label="Username"
        placeholder="Enter a unique username"
        prefix={icon('person-outline')}
        rules={{
          required: 'Username is required',
          minLength: { value: 3, message: 'Username must be at least 3 characters' },
        }}
      />
      <FormField
        control={control}
        name="mobileNumber"
        label="Mobile Number"
        placeholder="0740000000"
        keyboardType="phone-pad"
        prefix={icon('call-outline')}
        rules={{
          required: 'Mobile number is required',
          // The wizard takes up to 12 digits: what it stored must not keep the owner from saving.
          validate: (number) =>
            number === stored?.mobileNumber ||
            /^[0-9]{10}$/.test(number) ||
            'Please enter a valid 10-digit mobile number',
        }}
      />
      <FormField
        control={control}
        name="businessName"
        label="Business Name"
        placeholder="Enter your business name"
        prefix={icon('business-outline')}
        rules={{ required: 'Business name is required' }}
      />
    </>
  )
}
