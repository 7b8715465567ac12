/*
 * Draws a small screen whose two buttons ask the inventory guard before they show a toast, then
 * presses both as an operator who may read and update but not delete. The refused press must end
 * in an alert and the allowed one in a toast.
 */
import { screen } from '@testing-library/react-native'
import { useLocalSearchParams } from 'expo-router'
import { Button } from 'react-native'

import { alerts, answerAlert, toasts } from '@test/notices'
import { press, renderScreen } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'
import { showToast } from '@/services/domain/app-functions'

import { usePermissionGuard } from './usePermissionGuard'

function Item() {
  const { name } = useLocalSearchParams<{ name: string }>()
  const may = usePermissionGuard('inventory')
  return (
    <>
      <Button title="Save" onPress={() => may('update') && showToast(`${name} saved`)} />
      <Button title="Delete" onPress={() => may('delete', 'Not yours.') && showToast(`${name} deleted`)} />
    </>
  )
}

test('a write goes ahead with its right, and without it the operator is told why not', async () => {
  await signInToShop()
  // Delete is left out here, so the same guard refuses one button and lets the other through.
  await workAs({ inventory: { read: true, update: true } })
  await renderScreen(<Item />, { params: { name: 'Hot tea & milk' } })

  await press('DELETE')
  expect(await answerAlert('OK')).toEqual({ title: 'Access Restricted', message: 'Not yours.' })
  await press('SAVE')
  await screen.findByText('Hot tea & milk saved')
  expect(toasts()).toEqual(['Hot tea & milk saved'])
  // The one alert was answered above, so an empty list shows that the permitted save raised none
  // of its own.
  expect(alerts()).toEqual([])
})
