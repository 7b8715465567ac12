import Ionicons from '@expo/vector-icons/Ionicons'
import { StyleSheet } from 'react-native'

import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePalette } from '@/hooks/theme/usePalette'
import { isSingleChoice, type ModifierSelection } from '@/services/domain/cart/modifier-rules'
import type { ModifierGroup } from '@/types/modifier'

import { ChoiceRow } from '@/components/ui/form/ChoiceRow'
import { PickerSection } from '@/components/ui/form/PickerSection'

interface ModifierGroupSectionProps {
  group: ModifierGroup
  title: string
  rule: string
  selection: ModifierSelection
  onToggle: (group: ModifierGroup, optionId: string) => void
}

const MARKS = {
  radio: { on: 'radio-button-on', off: 'radio-button-off' },
  checkbox: { on: 'checkbox', off: 'square-outline' },
} as const

export function ModifierGroupSection({ group, title, rule, selection, onToggle }: ModifierGroupSectionProps) {
  const { primary, text } = usePalette()
  const formatMoney = useCurrencyFormatter()
  const role = isSingleChoice(group) ? 'radio' : 'checkbox'

  return (
    <PickerSection title={title} hint={rule} role={role === 'radio' ? 'radiogroup' : 'group'}>
      {group.options.map(({ id, name, price }) => {
        const isChosen = selection[group.id]?.includes(id) ?? false
        const shownPrice = price === 0 ? '' : `${price > 0 ? '+' : ''}${formatMoney(price)}`
        return (
          <ChoiceRow
            key={id}
            label={`${name} ${shownPrice}`.trim()}
            role={role}
            isChosen={isChosen}
            onPress={() => onToggle(group, id)}
          >
            <Ionicons
              name={MARKS[role][isChosen ? 'on' : 'off']}
              size={22}
              color={isChosen ? primary : `${text}80`}
            />
            <ThemedText style={styles.name}>{name}</ThemedText>
            {shownPrice ? <ThemedText style={styles.price}>{shownPrice}</ThemedText> : null}
          </ChoiceRow>
        )
      })}
    </PickerSection>
  )
}

const styles = StyleSheet.create({
  name: { flex: 1, fontSize: 16 },
  price: { fontSize: 15, fontFamily: Fonts.bold, fontVariant: ['tabular-nums'] },
})
