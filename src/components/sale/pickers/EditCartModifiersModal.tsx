import { ScrollView, StyleSheet } from 'react-native'

import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { EmptyState } from '@/components/ui/EmptyState'
import { RotatingLoader } from '@/components/ui/RotatingLoader'
import { useModifierGroupsForItem } from '@/hooks/queries/useModifiers'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePaymentModalLayout } from '@/hooks/layout/usePaymentModalLayout'
import { modifiersTotalOf } from '@/services/domain/cart/cart-line'
import { groupRuleLabel, selectionOfLine } from '@/services/domain/cart/modifier-rules'
import type { CartLineModifier } from '@/types/cart'
import type { ModifierGroup } from '@/types/modifier'

import { ModifierGroupSection } from './ModifierGroupSection'
import { Button } from '@/components/ui/Button'
import { useModifierChoice } from './useModifierChoice'

interface ModifierEditorProps {
  itemId: string
  itemName: string
  initialModifiers: CartLineModifier[]
  onSave: (modifiers: CartLineModifier[]) => void
  onClose: () => void
}

const NO_GROUPS: ModifierGroup[] = []
const RULE_WORDS = { one: 'Choose 1', upTo: 'Up to' }

/** Changes the options of a line that is in the cart. */
export function EditCartModifiersModal({ visible, ...editor }: ModifierEditorProps & { visible: boolean }) {
  return visible ? <ModifierEditor {...editor} /> : null
}

function ModifierEditor({ itemId, itemName, initialModifiers, onSave, onClose }: ModifierEditorProps) {
  const { sheetPaddingHorizontal } = usePaymentModalLayout()
  const formatMoney = useCurrencyFormatter()
  const { data: groups = NO_GROUPS, isLoading } = useModifierGroupsForItem(itemId)
  const optionsOfLine = initialModifiers.map(({ option_id }) => option_id).join()
  const { selection, toggle, unmetGroup, modifiers } = useModifierChoice(
    groups,
    optionsOfLine,
    selectionOfLine(initialModifiers),
  )

  const total = modifiersTotalOf(modifiers)
  const save = () => {
    // Groups that cannot be read look like none: saving would drop what the customer has chosen.
    if (groups.length > 0) onSave(modifiers)
    onClose()
  }

  return (
    <CenteredModalSheet
      visible
      size="compact"
      onClose={onClose}
      title={itemName ? `Edit ${itemName}` : 'Edit modifiers'}
      subtitle={total > 0 ? `+${formatMoney(total)}` : undefined}
      footer={
        <Button
          label={unmetGroup ? `Choose ${unmetGroup.name}` : 'Save changes'}
          disabled={unmetGroup !== undefined || isLoading}
          onPress={save}
        />
      }
    >
      <ScrollView
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.content, { paddingHorizontal: sheetPaddingHorizontal }]}
      >
        {isLoading && <RotatingLoader size={24} style={styles.loader} />}
        {!isLoading && groups.length === 0 && (
          <EmptyState title="No modifiers" subtitle="This item has no modifier groups attached." />
        )}
        {groups.map((group) => (
          <ModifierGroupSection
            key={group.id}
            group={group}
            title={group.name}
            rule={groupRuleLabel(group, RULE_WORDS)}
            selection={selection}
            onToggle={toggle}
          />
        ))}
      </ScrollView>
    </CenteredModalSheet>
  )
}

const styles = StyleSheet.create({
  content: { gap: 24, paddingVertical: 20 },
  loader: { alignSelf: 'center' },
})
