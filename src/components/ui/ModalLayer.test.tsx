import { fireEvent, render, screen } from '@testing-library/react-native'
import type { ReactElement } from 'react'
import { Keyboard, StatusBar, Text } from 'react-native'

import { renderRoutes, TABLET } from '@test/render-screen'

import { CenteredModalSheet } from './CenteredModalSheet'
import { ModalLayer } from './ModalLayer'
import { Screen } from './screen/Screen'

afterEach(() => jest.restoreAllMocks())

const body = <Text>Body</Text>
const sheet = (
  <CenteredModalSheet visible title="Sheet" onClose={() => undefined}>
    {body}
  </CenteredModalSheet>
)

test('a modal ends the typing beneath it when it opens, and never its own', () => {
  const dismiss = jest.spyOn(Keyboard, 'dismiss')
  render(<ModalLayer visible={false} />)
  expect(dismiss).not.toHaveBeenCalled()
  screen.rerender(<ModalLayer visible />)
  screen.rerender(<ModalLayer visible>{body}</ModalLayer>)
  expect(dismiss).toHaveBeenCalledTimes(1)
})

test.each<{ what: string; shown: ReactElement; lowerEdge: string }>([
  { what: "a tab's screen leaves it to the tabs", shown: <Screen>{body}</Screen>, lowerEdge: 'off' },
  { what: 'a sheet without a footer', shown: sheet, lowerEdge: 'additive' },
  {
    what: 'a screen in a modal',
    shown: (
      <ModalLayer>
        <Screen>{body}</Screen>
      </ModalLayer>
    ),
    lowerEdge: 'additive',
  },
])("keeping clear of the system's buttons: $what", async ({ shown, lowerEdge }) => {
  await renderRoutes({ '(tabs)/index': () => shown })
  await screen.findByText('Body')
  expect(screen.UNSAFE_getByType('RNCSafeAreaView' as never).props.edges.bottom).toBe(lowerEdge)
})

test("a tablet's card begins below the status bar where the insets do not tell of it", async () => {
  jest.replaceProperty(StatusBar, 'currentHeight', 24)
  await renderRoutes({ index: () => sheet }, { size: TABLET })
  expect(await screen.findByTestId('room', { includeHiddenElements: true })).toHaveStyle({
    paddingTop: 32,
  })
})

test('a press beside the card closes a sheet that has nothing to lose, and one on the card does not', async () => {
  const onClose = jest.fn()
  const easy = (
    <CenteredModalSheet closesAtTap visible title="Sheet" onClose={onClose}>
      {body}
    </CenteredModalSheet>
  )
  await renderRoutes({ index: () => easy }, { size: TABLET })
  fireEvent(await screen.findByText('Body'), 'responderRelease')
  expect(onClose).not.toHaveBeenCalled()
  fireEvent(screen.getByTestId('backdrop', { includeHiddenElements: true }), 'responderRelease')
  expect(onClose).toHaveBeenCalledTimes(1)
})
