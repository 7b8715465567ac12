import { useState } from 'react'
import { StyleSheet } from 'react-native'

import { AboveKeyboard } from '@/components/ui/AboveKeyboard'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { TextField } from '@/components/ui/form/TextField'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { usePress } from '@/components/ui/usePress'
import { handleBack } from '@/services/domain/app-functions'
import { showAlert } from '@/services/platform/device/alert'
import { reasonOf } from '@/utils/errors'

import { useEmailReports } from './email-reports/useEmailReports'

const ADDRESS = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

export function EmailReportsScreen() {
  const { loading, sendTestEmail, sendDailySalesReport, clearError } = useEmailReports()
  const [address, setAddress] = useState('')
  const isValid = ADDRESS.test(address)

  const sendTest = () =>
    sendTestEmail(address).then(
      () =>
        showAlert(
          'Test Email Sent! 📧',
          `A test email has been sent to ${address}. Please check your inbox.`,
        ),
      (error) =>
        showAlert('Failed to Send Test Email', reasonOf(error, 'There was an error sending the test email.')),
    )

  const sendReport = () =>
    sendDailySalesReport(address).then(
      () => showAlert('Report Sent! 📊', `Your daily sales report has been sent to ${address}.`),
      (error) =>
        showAlert('Failed to Send Report', reasonOf(error, 'There was an error sending the report.')),
    )

  // `loading` comes a moment too late for the second tap of a double tap.
  const testing = usePress(sendTest)
  const reporting = usePress(sendReport)

  const sending = (label: string, send: () => void) => ({
    label: loading ? 'Sending...' : label,
    disabled: loading,
    style: !isValid && styles.off,
    onPress: () => (isValid ? send() : showAlert('Invalid Email', 'Please enter a valid email address.')),
  })

  return (
    <AboveKeyboard>
      <Screen title="Email Reports" onBack={handleBack}>
        <Page>
          <EmptyState
            iconName="mail-outline"
            title="Email Reports"
            subtitle="Send daily sales reports to your email."
            style={styles.introduction}
          />
          <TextField
            label="Email Address"
            placeholder="Enter your email address"
            keyboardType="email-address"
            autoCapitalize="none"
            autoCorrect={false}
            autoComplete="email"
            value={address}
            error={address && !isValid ? 'Please enter a valid email address' : undefined}
            onChangeText={(typed) => {
              setAddress(typed)
              clearError()
            }}
          />
          <Button {...sending('Send Test Email', testing.press)} />
          <Button {...sending('Send Daily Report', reporting.press)} bgColor="#10B981" />
        </Page>
      </Screen>
    </AboveKeyboard>
  )
}

const styles = StyleSheet.create({
  introduction: { paddingVertical: 0, marginVertical: 0 },
  off: { opacity: 0.5 },
})
