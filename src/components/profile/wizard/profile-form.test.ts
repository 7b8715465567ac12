import { type FieldName, MOBILE, toForm, validateField } from './profile-form'

test.each<[FieldName, string, string | undefined]>([
  ['username', '   ', 'Full name is required'],
  ['username', ' Al ', 'Name must be at least 3 characters'],
  ['username', ' Ali ', undefined],
  ['mobileNumber', '', 'Mobile number is required'],
  ['mobileNumber', '+255754210336', 'Mobile number should contain only numbers'],
  ['mobileNumber', '754210336', 'Mobile number should be 10-12 digits'],
  ['mobileNumber', '0754210336', undefined],
  ['mobileNumber', '255754210336', undefined],
  ['mobileNumber', '2557542103361', 'Mobile number should be 10-12 digits'],
  ['city', ' ', 'City is required'],
  ['addressLine2', '', undefined],
  ['ownerPasscode', '123', 'Passcode must be exactly 4 digits'],
  ['ownerPasscodeConfirmation', '123', 'Confirm your 4-digit passcode'],
  ['ownerPasscodeConfirmation', '4321', 'Passcodes do not match'],
  ['ownerPasscodeConfirmation', '1234', undefined],
])('%s "%s": %s', (name, value, message) => {
  expect(validateField(name, { ...toForm(null), ownerPasscode: '1234', [name]: value })).toBe(message)
})

test.each([MOBILE, 'Online'])('"%s" shows no address and needs none', (locationType) => {
  expect(validateField('addressLine1', { ...toForm(null), locationType })).toBeUndefined()
})
