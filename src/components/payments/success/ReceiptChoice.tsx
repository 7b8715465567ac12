import Ionicons from '@expo/vector-icons/Ionicons'
import { StyleSheet, View } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'

import type { HandedOverPayment, RecordedSale } from '@/services/app/checkout/record-payment'
import { usePrintReceipt } from './usePrintReceipt'

interface ReceiptChoiceProps {
  handedOver: HandedOverPayment
  /** None while parts of a split are due. */
  sale?: RecordedSale
}

export function ReceiptChoice({ handedOver, sale }: ReceiptChoiceProps) {
  const { text, modalMutedSurface } = usePalette()
  const { isPrinting, handlePrintPDF } = usePrintReceipt(handedOver, sale)
  return (
    <View style={styles.block}>
      <ThemedText style={styles.question}>How would you like your receipt?</ThemedText>
      <PressableOpacity
        variant="active"
        accessibilityLabel="Print Receipt"
        disabled={isPrinting}
        onPress={handlePrintPDF}
        style={[styles.button, { backgroundColor: modalMutedSurface }, isPrinting && styles.busy]}
      >
        <Ionicons name="print-outline" size={22} color={text} />
        <ThemedText style={styles.label}>Print Receipt</ThemedText>
      </PressableOpacity>
    </View>
  )
}

const styles = StyleSheet.create({
  block: { gap: 12 },
  question: { fontSize: 16, lineHeight: 22, textAlign: 'center', opacity: 0.65 },
  button: {
    height: 60,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    borderRadius: 14,
    borderCurve: 'continuous',
  },
  busy: { opacity: 0.45 },
  label: { fontSize: 18, fontFamily: Fonts.bold },
})
