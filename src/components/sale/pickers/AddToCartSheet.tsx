import type { ReactNode } from 'react'
import { ScrollView, StyleSheet } from 'react-native'

import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { GoodsScans } from '@/components/ui/form/ScanTarget'
import { usePaymentModalLayout } from '@/hooks/layout/usePaymentModalLayout'

import { Button } from '@/components/ui/Button'
import { capitalized } from '@/utils/names'

interface AddToCartSheetProps {
  itemName: string
  price: string
  /** Of the button on phones; on tablets it reads "Add". */
  addLabel: string
  canAdd: boolean
  onAdd: () => void
  onClose: () => void
  children: ReactNode
}

/** A sheet that makes one line for the cart. */
export function AddToCartSheet({
  itemName,
  price,
  addLabel,
  canAdd,
  onAdd,
  onClose,
  children,
}: AddToCartSheetProps) {
  const { isTablet, sheetPaddingHorizontal } = usePaymentModalLayout()
  const add = { onPress: onAdd, disabled: !canAdd }
  return (
    <CenteredModalSheet
      visible
      onClose={onClose}
      title={capitalized(itemName)}
      subtitle={price}
      headerRightComponent={isTablet && <Button compact label="Add" {...add} />}
      footer={!isTablet && <Button label={addLabel} {...add} />}
    >
      <ScrollView
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.content, { paddingHorizontal: sheetPaddingHorizontal }]}
      >
        <GoodsScans>{children}</GoodsScans>
      </ScrollView>
    </CenteredModalSheet>
  )
}

const styles = StyleSheet.create({ content: { gap: 24, paddingVertical: 20 } })
