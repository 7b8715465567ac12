import { useState } from 'react'
import { StyleSheet } from 'react-native'

import { Button } from '@/components/ui/Button'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { OfflineIndicator } from '@/components/ui/OfflineIndicator'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { handleBack } from '@/services/domain/app-functions'
import { showAlert } from '@/services/platform/device/alert'
import { useNetwork } from '@/services/platform/network-handler'
import { isReachableState } from '@/services/platform/online'

import { openSupportMail } from './account-help/support-mail'

const QUESTIONS = [
  {
    question: 'How do I use the app?',
    answer:
      'Add what you sell under Items. On the sale screen, tap items to put them in the cart, press Charge and choose how the customer pays. Cash sales also work offline and are sent when the connection returns. Past sales are under Transactions, the figures of the day under Reports.',
  },
  {
    question: 'How do I reset my password?',
    answer:
      'Sign out, choose Sign in and enter your e-mail address. On the password screen press "Forgot password?". Enter the code that is mailed to you, choose a new password and sign in with it.',
  },
]

export function HelpScreen() {
  const isOnline = isReachableState(useNetwork())
  const contactSupport = () =>
    isOnline
      ? openSupportMail()
      : showAlert(
          "You're offline",
          'Support contact requires internet connection. Please reconnect and try again.',
        )

  return (
    <Screen title="Help" onBack={handleBack}>
      <Page>
        {!isOnline && (
          <OfflineIndicator
            customMessage="You're offline. Online support actions are unavailable."
            style={styles.offline}
          />
        )}
        <Label tone="muted">Below are frequently asked questions and support information.</Label>
        <Section rows>
          {QUESTIONS.map((entry) => (
            <Question key={entry.question} {...entry} />
          ))}
        </Section>
        <Button
          icon="mail-outline"
          label="Contact support"
          onPress={contactSupport}
          style={[styles.contact, !isOnline && styles.dimmed]}
        />
      </Page>
    </Screen>
  )
}

function Question({ question, answer }: (typeof QUESTIONS)[number]) {
  const [isOpen, setOpen] = useState(false)
  return (
    <SettingRow
      title={question}
      subtitle={isOpen ? answer : null}
      aria-expanded={isOpen}
      trailing={<Icon name={isOpen ? 'remove' : 'add'} tone="muted" />}
      onPress={() => setOpen(!isOpen)}
    />
  )
}

const styles = StyleSheet.create({
  offline: { margin: 0 },
  contact: { alignSelf: 'center' },
  dimmed: { opacity: 0.6 },
})
