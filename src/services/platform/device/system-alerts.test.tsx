import { Alert } from 'react-native'

import { showSystemAlert } from './system-alerts'

test('an alert waits until the one before is answered or dismissed', () => {
  const shown = jest.spyOn(Alert, 'alert').mockImplementation().mock.calls
  const onPress = jest.fn()
  showSystemAlert('This money is not recorded')
  showSystemAlert('Discard changes?', undefined, [
    { text: 'Keep editing', style: 'cancel', onPress },
    { text: 'Discard' },
  ])
  showSystemAlert('Printer offline')
  expect(shown.map(([title]) => title)).toEqual(['This money is not recorded'])

  shown[0]![2]![0]!.onPress!()
  expect(shown).toHaveLength(2)
  shown[1]![3]!.onDismiss!()
  expect(onPress).toHaveBeenCalledTimes(1)
  expect(shown[2]![0]).toBe('Printer offline')
})
