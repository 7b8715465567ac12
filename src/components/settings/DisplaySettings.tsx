import { CheckRow } from '@/components/ui/form/CheckRow'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { useTheme } from '@/hooks/theme/useTheme'
import { handleBack } from '@/services/domain/app-functions'
import { store } from '@/store/app-state'

const APPEARANCES = [
  { mode: 'dark', title: 'Dark', subtitle: 'Always use dark mode' },
  { mode: 'light', title: 'Light', subtitle: 'Always use light mode' },
  { mode: 'system', title: 'Auto', subtitle: "Use your device's default mode" },
] as const

export function DisplaySettings() {
  const { selectedMode } = useTheme()
  return (
    <Screen title="Display" onBack={handleBack}>
      <Page>
        <Section title="Appearance" rows>
          {APPEARANCES.map(({ mode, ...texts }) => (
            <CheckRow
              key={mode}
              role="radio"
              {...texts}
              isChecked={mode === selectedMode}
              onPress={() => store.getState().setThemeMode(mode)}
            />
          ))}
        </Section>
      </Page>
    </Screen>
  )
}
