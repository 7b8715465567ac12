import Ionicons from '@expo/vector-icons/Ionicons'
import { useState } from 'react'
import { ScrollView, StyleSheet, View } from 'react-native'

import { Button } from '@/components/ui/Button'
import { ModalLayer } from '@/components/ui/ModalLayer'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { ThemedView } from '@/components/ui/ThemedView'
import { BRAND_ACCENT } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { useAuthLayout } from '@/hooks/layout/useAuthLayout'
import { usePalette } from '@/hooks/theme/usePalette'
import type { Location } from '@/types/location'
import { placeNameOf } from '@/utils/location-names'

interface SelectLocationModalProps {
  visible: boolean
  locations: Location[]
  onSelect: (location: Location) => void
  onCancel: () => void
}

export function SelectLocationModal({ visible, onCancel, ...chooser }: SelectLocationModalProps) {
  return (
    <ModalLayer visible={visible} transparent={false} label="Select location" onRequestClose={onCancel}>
      <LocationChooser {...chooser} onCancel={onCancel} />
    </ModalLayer>
  )
}

/** Mounted only while it is shown, so that nothing is chosen when it opens. */
function LocationChooser({ locations, onSelect, onCancel }: Omit<SelectLocationModalProps, 'visible'>) {
  const palette = usePalette()
  const layout = useAuthLayout()
  const { insets, isTablet } = layout
  const [chosenId, setChosenId] = useState<string | null>(null)

  const backButton = (
    <PressableOpacity
      accessibilityLabel="Go back"
      onPress={onCancel}
      style={[styles.back, { width: layout.backButtonSize, height: layout.backButtonSize }]}
    >
      <Ionicons name="arrow-back" size={24} color={palette.text} />
    </PressableOpacity>
  )
  const title = (
    <ThemedText
      accessibilityRole="header"
      numberOfLines={1}
      style={[styles.title, isTablet && styles.centred, { fontSize: isTablet ? 24 : 22 }]}
    >
      Select location
    </ThemedText>
  )
  const continueButton = (
    <Button
      disabled={!chosenId}
      onPress={() => {
        const chosen = locations.find(({ id }) => id === chosenId)
        if (chosen) onSelect(chosen)
      }}
      bgColor={BRAND_ACCENT}
      height={layout.buttonHeight}
      style={isTablet && styles.headerButton}
    >
      <ThemedText style={[styles.buttonText, { fontSize: layout.buttonFontSize }]}>Continue</ThemedText>
    </Button>
  )

  return (
    <ThemedView
      style={[
        styles.screen,
        { paddingLeft: insets.left, paddingRight: insets.right, paddingBottom: insets.bottom },
      ]}
    >
      <View style={[styles.header, { paddingTop: layout.headerPaddingTop }]}>
        {backButton}
        {title}
        {isTablet && continueButton}
      </View>
      <ScrollView
        keyboardShouldPersistTaps="handled"
        accessibilityRole="radiogroup"
        contentContainerStyle={[styles.list, { paddingHorizontal: layout.contentPaddingHorizontal }]}
      >
        {locations.map((location) => (
          <LocationRow
            key={location.id}
            name={placeNameOf(location, locations)}
            chosen={location.id === chosenId}
            onPress={() => setChosenId(location.id)}
          />
        ))}
      </ScrollView>
      {!isTablet && <View style={styles.footer}>{continueButton}</View>}
    </ThemedView>
  )
}

interface LocationRowProps {
  name: string
  chosen: boolean
  onPress: () => void
}

function LocationRow({ name, chosen, onPress }: LocationRowProps) {
  const palette = usePalette()
  return (
    <PressableOpacity
      accessibilityRole="radio"
      accessibilityLabel={name}
      aria-checked={chosen}
      onPress={onPress}
      style={[styles.row, { borderColor: chosen ? BRAND_ACCENT : palette.borderColor }]}
    >
      <ThemedText numberOfLines={2} style={styles.name}>
        {name}
      </ThemedText>
      <Ionicons
        name={chosen ? 'radio-button-on' : 'radio-button-off'}
        size={24}
        color={chosen ? BRAND_ACCENT : palette.placeholderColor}
      />
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 16,
    paddingBottom: 12,
  },
  back: { alignItems: 'center', justifyContent: 'center' },
  title: { flex: 1, fontFamily: Fonts.bold },
  centred: { textAlign: 'center' },
  headerButton: { paddingHorizontal: 32 },
  buttonText: { fontFamily: Fonts.bold, color: '#ffffff' },
  list: { gap: 12, paddingVertical: 12 },
  row: {
    minHeight: 64,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 12,
    borderWidth: 1,
    borderRadius: 16,
  },
  name: { flex: 1, fontSize: 17 },
  footer: { paddingHorizontal: 16, paddingVertical: 12 },
})
