import { Label } from '@/components/ui/Label'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'

const AD_TYPES = ['Banner Ads', 'Interstitial Ads', 'Rewarded Ads', 'App Open Ads']

/** Names the kinds of ads. The register loads none. */
export const Admob = () => (
  <Screen>
    <Page>
      <Label accessibilityRole="header" kind="title" center>
        Admob
      </Label>
      <Label kind="caption" tone="muted" center>
        Make money with your app
      </Label>
      <Section rows>
        {AD_TYPES.map((title) => (
          <SettingRow key={title} icon="megaphone-outline" title={title} />
        ))}
      </Section>
    </Page>
  </Screen>
)
