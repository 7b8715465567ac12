/*
 * Checks which keyboard a sign-up slide asks for, with and without one in its row.
 */
import { renderScreen } from '@test/render-screen'
import { screen } from '@testing-library/react-native'

import { OnboardingSlide } from './OnboardingSlide'
import { signUpDataslide } from './sign-up-slides'

test('a slide has the keyboard of its row, else the default one', async () => {
  const item = signUpDataslide[1]!
  const keyboard = () => screen.getByLabelText('Your Phone Number').props.keyboardType
  const { rerender } = await renderScreen(<OnboardingSlide item={item} />)
  expect(keyboard()).toBe('phone-pad')
  // An explicit undefined overrides the row's own value in the spread, so the fallback is what
  // gets tested.
  rerender(<OnboardingSlide item={{ ...item, keyboardType: undefined }} />)
  expect(keyboard()).toBe('default')
})
