import { screen } from '@testing-library/react-native'
import type { ComponentProps } from 'react'

import { answerAlert } from '@test/notices'
import { fill, press, renderScreen } from '@test/render-screen'
import { offerFile } from '@/services/platform/device/files.node'
import * as pictures from '@/services/platform/device/pictures.node'

import { PosTileModal } from './PosTileModal'

const onSave = jest.fn()
const editor = (props: Partial<ComponentProps<typeof PosTileModal>>) => (
  <PosTileModal visible onClose={jest.fn()} onSave={onSave} {...props} />
)
async function save() {
  await press('Save')
  return onSave.mock.lastCall[0]
}

test('image and colour exclude each other only once the user acts', async () => {
  await renderScreen(editor({ initialImageUri: 'stored.png', initialColor: '#123456' }))
  await press('Take a photo') // and cancelled
  expect(await save()).toEqual({ imageUri: 'stored.png', color: '#123456', label: '' })
  await press('Remove image')
  screen.getByText('New Item')
  expect(await save()).toMatchObject({ imageUri: null, color: '#123456' })

  const pickedFile = offerFile('tea.png', 'picture')
  await press('Choose from library')
  expect(await save()).toEqual({ imageUri: pickedFile.uri, color: null, label: '', pickedFile })

  await press('Colour', 'tab')
  await press('Purple', 'radio')
  await fill('Tile label', ' Tea ')
  expect(await save()).toEqual({ imageUri: null, color: '#801cfc', label: 'Tea' })
})

test("each opening starts from the owner's values", async () => {
  const tile = { initialColor: '#1867FF', initialLabel: 'Tea' }
  const { rerender } = await renderScreen(editor(tile))
  await press('Pink', 'radio')
  await fill('Tile label', 'Dropped')
  rerender(editor({ ...tile, visible: false }))
  rerender(editor(tile))
  expect(screen.getByRole('radio', { name: 'Blue' })).toBeChecked()
  expect(await save()).toEqual({ imageUri: null, color: '#1867FF', label: 'Tea' })
})

test('a refused permission is told', async () => {
  jest.spyOn(pictures, 'pickPicture').mockResolvedValueOnce('refused')
  await renderScreen(editor({}))
  await press('Take a photo')
  expect(await answerAlert()).toMatchObject({ title: 'Permission Denied' })
})
