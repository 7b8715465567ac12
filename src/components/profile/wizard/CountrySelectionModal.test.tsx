import { fill, press, renderScreen } from '@test/render-screen'
import { screen } from '@testing-library/react-native'

import { CountrySelectionModal } from './CountrySelectionModal'

const handlers = { onClose: jest.fn(), onSelectCountry: jest.fn() }
const modal = (visible: boolean) => <CountrySelectionModal visible={visible} {...handlers} />

test('finds countries by a part of their name, as typed', async () => {
  await renderScreen(modal(true))
  await fill('Search', 'UNITED')
  expect(screen.getAllByText(/United/)).toHaveLength(4)
  expect(screen.queryAllByText('Australia').length).toBe(0)
  for (const search of [' tan', 'cote']) {
    await fill('Search', search)
    await screen.findByText('No countries found')
  }
  await fill('Search', '  ')
  await screen.findByText('Australia')
})

test('the search outlives a closing, not a choice', async () => {
  const { rerender } = await renderScreen(modal(true))
  await fill('Search', 'keny')
  rerender(modal(false))
  rerender(modal(true))
  screen.getByDisplayValue('keny')
  screen.getByText('🇰🇪', { includeHiddenElements: true })
  await press('Kenya')
  expect(handlers.onSelectCountry).toHaveBeenCalledWith(expect.objectContaining({ id: 'KE' }))
  expect(handlers.onClose).toHaveBeenCalled()
  screen.getByDisplayValue('')
})
