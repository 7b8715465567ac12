import { router } from 'expo-router'

import { Page, Screen } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'

const CARDS = [
  { title: 'Share Spotify Music', icon: 'musical-notes-outline', route: '/spotify' },
  { title: 'Share Yobi Story', icon: 'person-circle-outline', route: '/yobi' },
  { title: 'Share Pavr', icon: 'chatbubble-outline', route: '/pavri' },
] as const

export const SocialSharing = () => (
  <Screen>
    <Page>
      <Section rows>
        {CARDS.map(({ route, ...row }) => (
          <SettingRow key={route} {...row} onPress={() => router.push(route)} />
        ))}
      </Section>
    </Page>
  </Screen>
)
