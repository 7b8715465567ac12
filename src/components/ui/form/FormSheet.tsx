import type { ReactNode } from 'react'
import type { FieldValues } from 'react-hook-form'
import { StyleSheet, View } from 'react-native'

import { AboveKeyboard } from '@/components/ui/AboveKeyboard'
import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { Column, Row } from '@/components/ui/layout'
import { Notice } from '@/components/ui/Notice'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { Footer, SideDrawer } from '@/components/ui/screen/SideDrawer'
import { TakeBack } from '@/components/ui/screen/TakeBack'

import { OpenForm } from './OpenForm'
import { type FormFlow, useFormFlow } from './useFormFlow'

interface FormSheetProps<Values extends FieldValues> extends FormFlow<Values> {
  title: string
  subtitle?: string
  saveLabel?: string
  /** The label of a second button, which does the same as the cross. */
  cancelLabel?: string
  /** Why it cannot be saved yet: the button is off, and says this when pressed. */
  cannotSave?: string | false | null
  /** Over the screen, at its right edge, as the screen of a route, or filling a part of one: a detail. */
  frame?: 'sheet' | 'drawer' | 'screen' | 'panel'
  size?: 'compact' | 'medium' | 'wide'
  /** In the header. */
  actions?: ReactNode
  /** False for content that scrolls by itself, such as a `QueryList`. */
  scrolls?: boolean
  children: ReactNode
}

/**
 * A form that saves once however often it is pressed, keeps its entries and says why when saving fails, and asks
 * before changes are dropped. The component that calls `useForm` is mounted only while the form is open: it so
 * starts afresh each time, and no refetch refills it.
 */
export function FormSheet<Values extends FieldValues>({
  title,
  subtitle,
  saveLabel = 'Save',
  cancelLabel,
  cannotSave,
  frame = 'sheet',
  size = 'compact',
  actions,
  scrolls = true,
  children,
  ...flow
}: FormSheetProps<Values>) {
  const { save, close, mayLeave, isSaving, failure } = useFormFlow(flow)
  const header = { title, subtitle, onClose: close }
  // What is entered during a save would be lost as the form closes after it.
  const body = (
    <View style={[styles.body, isSaving && styles.frozen]}>
      {scrolls ? <Page>{children}</Page> : children}
    </View>
  )
  const footer = (
    <Column gap="sm" style={styles.buttons}>
      {failure && <Notice tone="danger" text={failure} />}
      <Row>
        {cancelLabel && (
          <Button fill variant="secondary" label={cancelLabel} disabled={isSaving} onPress={close} />
        )}
        <Button fill label={saveLabel} loading={isSaving} disabled={cannotSave || false} onPress={save} />
      </Row>
    </Column>
  )

  if (frame === 'drawer') {
    return (
      <SideDrawer {...header} actions={actions} footer={footer}>
        {body}
      </SideDrawer>
    )
  }
  if (frame === 'panel') {
    return (
      <AboveKeyboard>
        <TakeBack onBack={close} />
        <OpenForm title={title} isSaving={isSaving} mayLeave={mayLeave} />
        <ScreenHeader {...header} actions={actions} />
        {body}
        <Footer>{footer}</Footer>
      </AboveKeyboard>
    )
  }
  if (frame === 'screen') {
    return (
      <AboveKeyboard>
        <TakeBack onBack={close} />
        <Screen {...header} actions={actions}>
          {body}
          <Footer>{footer}</Footer>
        </Screen>
      </AboveKeyboard>
    )
  }
  return (
    <CenteredModalSheet
      visible
      {...header}
      size={size}
      fitsContent={scrolls}
      headerRightComponent={actions}
      footer={footer}
    >
      {body}
    </CenteredModalSheet>
  )
}

const styles = StyleSheet.create({
  body: { flexGrow: 1, flexShrink: 1 },
  frozen: { pointerEvents: 'none' },
  buttons: { width: '100%', maxWidth: 728, alignSelf: 'center' },
})
