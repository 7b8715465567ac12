import { scheduleNotificationAsync, setNotificationChannelAsync } from 'expo-notifications'

import { configureChannel } from '@/services/notifications/channels'
import { showNotification } from '@/services/platform/device/notifications'
import { useNotificationSettingsStore } from '@/store/useNotificationSettingsStore'

test('a changed sound or vibration takes effect, though Android never changes a channel it has made', async () => {
  const made = new Map<string, object>()
  jest.mocked(setNotificationChannelAsync).mockImplementation(async (id, channel) => {
    if (!made.has(id)) made.set(id, channel)
    return null
  })
  // Follows the id in the scheduled trigger, and so gives the channel that Android would use, not
  // the one last asked for.
  async function channelOfNextNotification() {
    await showNotification({ title: 'New', body: '', data: {} }, await configureChannel('ticket-received'))
    const [{ trigger }] = jest.mocked(scheduleNotificationAsync).mock.lastCall!
    return made.get((trigger as { channelId: string }).channelId)
  }
  const { setSound, setVibrationEnabled } = useNotificationSettingsStore.getState()

  // The key has to be absent: a `sound` of null, as expected below, means silence.
  expect(await channelOfNextNotification()).not.toHaveProperty('sound')
  expect([...made.keys()]).toEqual(['ticket-received'])
  setSound('none')
  expect(await channelOfNextNotification()).toMatchObject({ sound: null, vibrationPattern: [0, 600, 200, 600] })
  setVibrationEnabled(false)
  expect(await channelOfNextNotification()).toMatchObject({ name: 'ticket-received', vibrationPattern: [] })
})
