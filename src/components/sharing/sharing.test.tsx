import { act, fireEvent, screen } from '@testing-library/react-native'

import { press, renderScreen } from '@test/render-screen'

import { Search, SearchScreen } from './SearchScreens'
import { Pavri } from './ShareCards'
import { SocialSharing } from './SocialSharing'

test('what is typed in the search modal stands in the search tab', async () => {
  const { rerender } = await renderScreen(<Search />)
  await act(async () => fireEvent.changeText(screen.getByPlaceholderText('Search'), 'chai'))
  rerender(<SearchScreen />)
  expect(screen.getByDisplayValue('chai')).toBeTruthy()
})

test('the share list opens a card, and the card closes', async () => {
  const { router, rerender } = await renderScreen(<SocialSharing />)
  await press('Share Pavr')
  expect(router.push).toHaveBeenCalledWith('/pavri')
  rerender(<Pavri />)
  await press('Close')
  expect(router.back).toHaveBeenCalled()
})
