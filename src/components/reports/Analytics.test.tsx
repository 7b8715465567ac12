/*
 * Checks that choosing another period redraws the chart, read through its accessible label, while
 * the tiles keep their figures.
 */
import { screen } from '@testing-library/react-native'

import { press, renderScreen } from '@test/render-screen'

import { Analytics } from './Analytics'

test('a tab changes the chart and leaves the overview', async () => {
  await renderScreen(<Analytics />)
  await screen.findByRole('img', { name: /Sun: 6500000 and 1300000$/ })
  await press('Extended', 'tab')
  screen.getByRole('img', { name: /2025: 3000000 and 2200000$/ })
  screen.getByText('TZS 8,670,200')
})
