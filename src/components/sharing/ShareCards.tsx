import { LinearGradient } from 'expo-linear-gradient'
import type { ReactNode } from 'react'
import { StyleSheet } from 'react-native'

import { Avatar } from '@/components/ui/Avatar'
import { BrandLogo } from '@/components/ui/BrandLogo'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Card, Column, Row } from '@/components/ui/layout'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { RADIUS, SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { handleBack } from '@/services/domain/app-functions'

// Sample cards. Their pictures are drawn, so that they need no outside host.

function ShareCard({ link, children }: { link?: string; children: ReactNode }) {
  const { purple, tint } = usePalette()
  return (
    <Screen title="Share" onClose={handleBack}>
      <Page>
        <LinearGradient colors={[purple, tint]} style={styles.card}>
          {children}
        </LinearGradient>
        {link && (
          <Column gap="xs" style={styles.centered}>
            <Icon name="chevron-down" tone="muted" />
            <Label kind="strong" numberOfLines={2}>
              {link}
            </Label>
          </Column>
        )}
      </Page>
    </Screen>
  )
}

export const MusicCard = () => (
  <ShareCard>
    <Column style={styles.centered}>
      <BrandLogo width={100} />
    </Column>
    <Column padding="lg" gap="xs" style={styles.panel}>
      <Column style={styles.cover}>
        <Icon name="disc" size={160} tone="white" />
      </Column>
      <Label kind="title" tone="white">
        Morning Market
      </Label>
      <Label tone="white">The Harbour Band</Label>
      <Row gap="xs">
        <Icon name="musical-notes" tone="white" />
        <Label tone="white">Spotify</Label>
      </Row>
    </Column>
    <Label kind="caption" tone="white" center numberOfLines={2}>
      Made with Zolva
    </Label>
  </ShareCard>
)

export const Yobi = () => (
  <ShareCard link="yobi.example/amani">
    <Label kind="heading" tone="white">
      Yobi
    </Label>
    <Column fill style={styles.centered}>
      <Icon name="person" size={200} tone="white" />
    </Column>
    <Column padding="md" gap={0} style={styles.panel}>
      <Label kind="title" tone="white">
        Amani Kileo
      </Label>
      <Label kind="caption" tone="white">
        @amani
      </Label>
    </Column>
  </ShareCard>
)

export const Pavri = () => (
  <ShareCard link="pavri.example/amani">
    <Card>
      <Row gap="sm">
        <Avatar name="Pavri" size={32} />
        <Label kind="strong" fill>
          Pavri
        </Label>
        <Label tone="muted">2s</Label>
        <Icon name="ellipsis-horizontal" tone="muted" />
      </Row>
      <Label>How cool is that?</Label>
      <Row>
        <Icon name="heart-outline" />
        <Icon name="chatbubble-outline" />
        <Icon name="send-outline" />
      </Row>
      <Label kind="caption" tone="muted">
        42 likes
      </Label>
    </Card>
  </ShareCard>
)

const styles = StyleSheet.create({
  card: {
    width: 280,
    aspectRatio: 9 / 16,
    alignSelf: 'center',
    justifyContent: 'center',
    gap: SPACE.md,
    padding: SPACE.lg,
    borderRadius: RADIUS.lg,
  },
  centered: { alignItems: 'center', justifyContent: 'center' },
  panel: { borderRadius: RADIUS.md, backgroundColor: 'rgba(0, 0, 0, 0.7)' },
  cover: { height: 200, alignItems: 'center', justifyContent: 'center' },
})
