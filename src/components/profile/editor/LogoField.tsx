import { Image, StyleSheet, View } from 'react-native'

import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/form/Field'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { RADIUS } from '@/constants/layout'

import type { ProfileEditor } from './useProfileEditor'

export function LogoField({ editor }: { editor: ProfileEditor }) {
  const { logoAddress, isChangingLogo, isSaving, handleUploadLogo, handleRemoveLogo } = editor
  return (
    <Field label="Business Logo">
      <Row gap="lg">
        {logoAddress ? (
          <Image
            accessibilityLabel="Current logo"
            source={{ uri: logoAddress }}
            resizeMode="contain"
            style={styles.preview}
          />
        ) : (
          <View style={[styles.preview, styles.empty]}>
            <Label kind="strong" tone="white">
              Logo
            </Label>
          </View>
        )}
        <Column gap="sm">
          {/* A browser does not always tell of a cancelled picker: the button must not wait for it. */}
          <Button
            compact
            variant="secondary"
            icon="image-outline"
            label={logoAddress ? 'Change Logo' : 'Upload Logo'}
            loading={isChangingLogo}
            disabled={isSaving}
            onPress={() => void handleUploadLogo()}
          />
          {logoAddress ? (
            <Button
              compact
              variant="danger"
              label="Remove Logo"
              disabled={isChangingLogo || isSaving}
              onPress={handleRemoveLogo}
            />
          ) : null}
        </Column>
      </Row>
    </Field>
  )
}

const styles = StyleSheet.create({
  preview: { width: 96, height: 96, borderRadius: RADIUS.md },
  empty: { alignItems: 'center', justifyContent: 'center', backgroundColor: '#000000' },
})
