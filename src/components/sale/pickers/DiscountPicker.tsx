import { ScrollView, StyleSheet, View } from 'react-native'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { Segments } from '@/components/ui/form/Segments'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { useFreshState } from '@/hooks/useFreshState'
import { usePaymentModalLayout } from '@/hooks/layout/usePaymentModalLayout'
import { isVariable } from '@/services/domain/discount-service/rules'
import { showAlert } from '@/services/platform/device/alert'
import type { CartDiscount } from '@/types/cart'
import type { Discount } from '@/types/catalog'
import { findMoneyDoubt } from '@/utils/amount'

import { readManualDiscount } from './manual-discount'
import { ManualDiscount } from './ManualDiscount'
import { PresetDiscounts } from './PresetDiscounts'

/** The properties of both discount pickers. They answer by one of the three handlers, and close. */
export interface DiscountChoiceProps {
  onClose: () => void
  onSelectDiscount: (discount: Discount) => void
  onApplyManualDiscount: (amount: number) => void
  onRemoveDiscount: () => void
  currentManualDiscount?: number
}

interface DiscountPickerProps extends DiscountChoiceProps {
  scope: 'item' | 'cart'
  /** The preset that is taken off now, as it was when it was chosen. */
  applied?: CartDiscount | null
  /** What a manual discount can take off. */
  most: number
}

const TITLES = { item: 'Item Discount', cart: 'Discounts' }
const TABS = [
  { value: 'presets', label: 'PRESETS' },
  { value: 'manual', label: 'MANUAL' },
] as const

interface Entry {
  tab: (typeof TABS)[number]['value']
  text: string
  /** The preset whose value is being typed. */
  variable?: Discount
}

export function DiscountPicker({
  scope,
  applied,
  currentManualDiscount = 0,
  most,
  onClose,
  onSelectDiscount,
  onApplyManualDiscount,
  onRemoveDiscount,
}: DiscountPickerProps) {
  const { sheetPaddingHorizontal } = usePaymentModalLayout()
  const formatMoney = useCurrencyFormatter()
  const appliedDiscountId = applied?.id
  const isManual = currentManualDiscount > 0 && !appliedDiscountId
  const [{ tab, text, variable }, change] = useFreshState<Entry>(
    `${appliedDiscountId} ${currentManualDiscount}`,
    isManual ? { tab: 'manual', text: String(currentManualDiscount) } : { tab: 'presets', text: '' },
  )
  const isPercent = variable?.type === 'variable_percentage'
  const limit = isPercent ? '100%' : formatMoney(most)

  const apply = () => {
    const doubt = isPercent ? null : findMoneyDoubt(text)
    if (doubt) return showAlert('Invalid Amount', `${doubt}.`)
    const amount = readManualDiscount(text, isPercent ? 100 : most)
    if (amount === null) return showAlert('Invalid Amount', 'Please enter a valid discount amount.')
    if (amount === 'too-much') {
      const cap = isPercent ? limit : `the ${scope} total of ${limit}`
      return showAlert('Invalid Amount', `Discount cannot exceed ${cap}.`)
    }
    if (variable) onSelectDiscount({ ...variable, amount })
    else onApplyManualDiscount(amount)
    onClose()
  }
  const remove = () => {
    onRemoveDiscount()
    onClose()
  }
  const select = (discount: Discount) => {
    if (isVariable(discount.type)) return change(() => ({ tab: 'manual', text: '', variable: discount }))
    onSelectDiscount(discount)
    onClose()
  }

  return (
    <CenteredModalSheet
      visible
      onClose={onClose}
      title={TITLES[scope]}
      fitsContent
      headerRightComponent={
        <View style={styles.buttons}>
          {(appliedDiscountId || currentManualDiscount > 0) && (
            <Button compact label="REMOVE" variant="danger" onPress={remove} />
          )}
          {tab === 'manual' && <Button compact label="APPLY" onPress={apply} />}
        </View>
      }
    >
      <ScrollView
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.content, { paddingHorizontal: sheetPaddingHorizontal }]}
      >
        <Segments
          choices={TABS}
          value={tab}
          onChange={(chosen) => chosen !== tab && change(() => ({ tab: chosen, text: variable ? '' : text }))}
        />
        {tab === 'presets' ? (
          <PresetDiscounts scope={scope} applied={applied} onSelect={select} />
        ) : (
          <ManualDiscount
            text={text}
            onChangeText={(typed) => change((previous) => ({ ...previous, text: typed }))}
            onSubmit={apply}
            name={variable?.name}
            limit={limit}
            isPercent={isPercent}
            current={currentManualDiscount}
          />
        )}
      </ScrollView>
    </CenteredModalSheet>
  )
}

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', gap: 8 },
  content: { gap: 20, paddingVertical: 20 },
})
