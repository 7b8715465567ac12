/*
 * Lays out the table of modifier groups: one heading line and one line per group. Both pass
 * through the same TableLine, so headings and values share their column widths on a tablet, while
 * a phone gets no heading and folds the middle cells under the name. A row keeps no state of its
 * own: whether it is expanded comes in as a prop, and toggling, editing and deleting go back to
 * the parent as callbacks.
 */
import type { ReactNode } from 'react'
import { StyleSheet } from 'react-native'

import { Icon } from '@/components/ui/Icon'
import { IconButton } from '@/components/ui/IconButton'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { SPACE, TOUCH_SIZE } from '@/constants/layout'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { ModifierGroup } from '@/types/modifier'

import { selectionRuleOf } from './group-form'

type Cells = Record<'name' | 'type' | 'options' | 'selection' | 'required' | 'actions', ReactNode>

/** Six columns do not fit on a phone: the middle four stand below the name there. */
function TableLine({ name, actions, ...facts }: Cells) {
  const isTablet = useIsTablet()
  // The rest object keeps the order in which the caller wrote the props, and the cells follow it.
  // Heading and row must both pass type, options, selection, required in that order, or a title
  // stands over another column's value.
  const cells = Object.entries(facts).map(([key, cell]) => (
    <Row key={key} style={isTablet && styles.cell}>
      {cell}
    </Row>
  ))
  return (
    <Column gap={0}>
      <Row gap="sm">
        <Column fill>{name}</Column>
        {isTablet && cells}
        <Row gap="xs" style={styles.actions}>
          {actions}
        </Row>
      </Row>
      {!isTablet && <Row wrap>{cells}</Row>}
    </Column>
  )
}

export function TableHead() {
  const title = (text: string) => (
    <Label kind="overline" tone="muted">
      {text}
    </Label>
  )
  // On a phone the middle cells have no columns for a title to stand over.
  if (!useIsTablet()) return null
  return (
    <Column style={styles.line}>
      <TableLine
        name={title('NAME')}
        type={title('TYPE')}
        options={title('OPTIONS')}
        selection={title('SELECTION')}
        required={title('REQUIRED')}
        actions={title('ACTIONS')}
      />
    </Column>
  )
}

interface ModifierGroupRowProps {
  group: ModifierGroup
  isExpanded: boolean
  onToggle: () => void
  onEdit: () => void
  onDelete: () => void
}

export function ModifierGroupRow({ group, isExpanded, onToggle, onEdit, onDelete }: ModifierGroupRowProps) {
  const money = useCurrencyFormatter()
  const isTablet = useIsTablet()
  const { name, type, options, is_required } = group
  // A group without options has nothing to unfold, so its name cannot be pressed and shows no
  // chevron. In the expanded list a price of 0 leaves the option's name alone, a price of 1500
  // gets a plus before the formatted amount, and a negative one gets no added sign.
  return (
    <Column gap="sm" style={styles.line}>
      <TableLine
        name={
          <PressableOpacity
            accessibilityLabel={name}
            aria-expanded={isExpanded}
            disabled={options.length === 0}
            onPress={onToggle}
            style={styles.name}
          >
            {options.length > 0 && (
              <Icon name={isExpanded ? 'chevron-down' : 'chevron-forward'} size={16} tone="muted" />
            )}
            <Label kind="strong" fill numberOfLines={1}>
              {name}
            </Label>
          </PressableOpacity>
        }
        type={
          type === 'modifier' ? (
            <StatusBadge label="Modifier" tone="primary" />
          ) : (
            <StatusBadge label="Add-on" />
          )
        }
        options={<Label figure>{isTablet ? options.length : `Options: ${options.length}`}</Label>}
        selection={<Label>{selectionRuleOf(group)}</Label>}
        required={
          is_required ? <StatusBadge label="Required" tone="danger" /> : <StatusBadge label="Optional" />
        }
        actions={
          <>
            <IconButton bare icon="pencil-outline" label={`Edit ${name}`} onPress={onEdit} />
            <IconButton bare icon="trash-outline" tone="danger" label={`Delete ${name}`} onPress={onDelete} />
          </>
        }
      />
      {isExpanded && (
        <Row wrap gap="sm">
          {options.map(({ id, name: option, price }) => (
            <StatusBadge
              key={id}
              tone="plain"
              label={price ? `${option} ${price > 0 ? '+' : ''}${money(price)}` : option}
            />
          ))}
        </Row>
      )}
    </Column>
  )
}

/**
 * Every line is laid out by itself, so only fixed widths keep the columns in step: 108 for each
 * middle cell, and two touch targets plus one gap for the actions. The name takes what is left.
 */
const styles = StyleSheet.create({
  line: { paddingHorizontal: SPACE.lg, paddingVertical: SPACE.sm },
  name: { minHeight: TOUCH_SIZE, flexDirection: 'row', alignItems: 'center', gap: SPACE.sm },
  cell: { width: 108 },
  actions: { width: 2 * TOUCH_SIZE + SPACE.xs, justifyContent: 'center' },
})
