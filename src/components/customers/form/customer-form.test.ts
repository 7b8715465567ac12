/*
 * Checks the form's rules and its conversion to stored fields without rendering anything. Each row
 * lays a few changes over one valid customer, so a message or a changed value can be traced to
 * that row.
 */
import { type CustomerFormValues, RULES, toCustomerFields, toCustomerForm } from './customer-form'

const neema = toCustomerForm({ first_name: 'Neema', last_name: 'Mushi', phone_number: '+255 754' })

test.each<[Partial<CustomerFormValues>, ...string[]]>([
  [{ firstName: ' ', lastName: '' }, 'First name is required', 'Last name is required'],
  [{ phone: '  ' }, 'Either phone number or email is required'],
  [{ phone: '', email: 'n@example.com' }],
  [{ phone: '', email: 'n@example.com ' }, 'Invalid email format'],
  [{ month: '13', day: '1', year: '1990' }, 'This date does not exist'],
  [{ month: '2', day: '29', year: '1990' }, 'This date does not exist'],
  [{ month: '2', day: '1', year: '199' }, 'This date does not exist'],
  [{ month: '2', day: '29', year: '1992' }],
])('the rules on %j', (typed, ...messages) => {
  // Rules get the whole form as their second argument and ignore the first, so null will do.
  // Messages come in the order of `RULES`, which is why the first name's stands before the last
  // name's.
  const answers = Object.values(RULES).map(({ validate }) => validate(null, { ...neema, ...typed }))
  expect(answers.filter((answer) => answer !== true)).toEqual(messages)
})

// A birthday without a year falls back to the stored one: null for the base customer, 1988-04-12
// where that date is stored.
test.each([
  [{ month: '5', day: '7', year: '1990' }, { birthday: '1990-05-07' }],
  [{ month: '5', day: '7' }, { birthday: null }],
  [{ storedBirthday: '1988-04-12' }, { birthday: '1988-04-12' }],
  [
    { phone: ' ', city: ' ' },
    { phone_number: null, city: null },
  ],
])('%j is stored as %j', (typed, stored) => {
  expect(toCustomerFields({ ...neema, ...typed })).toMatchObject(stored)
})
