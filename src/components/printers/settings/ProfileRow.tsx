/*
 * Renders the profile list's heading line and its rows, which share one set of flex styles so that
 * the columns line up on a tablet. A row shows name, printed tasks, status and printer, and
 * reports edits, toggles and assignments through callbacks without touching the store. A phone
 * gets the same parts stacked.
 */
import { Pressable, StyleSheet, View } from 'react-native'

import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { SPACE, TOUCH_SIZE } from '@/constants/layout'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import type { PrinterProfile } from '@/types/printer-profile'

import { TASKS } from '../profiles/tasks'

/**
 * Uses the same name, facts and printer styles as the rows; changing the proportions in only one
 * of the two would shift the headings away from their columns.
 */
export function ProfileHeadings() {
  return (
    <Row gap={0} style={styles.headings}>
      <View style={styles.name}>
        <Label kind="overline" tone="muted" style={styles.inset}>
          NAME
        </Label>
      </View>
      <Row gap={0} style={styles.facts}>
        <Label kind="overline" tone="muted" fill>
          STATUS
        </Label>
        <Label kind="overline" tone="muted" style={styles.printer}>
          PRINTER
        </Label>
      </Row>
    </Row>
  )
}

interface ProfileRowProps {
  profile: PrinterProfile
  /**
   * Undefined both when nothing is assigned and when the assigned id matches no known printer. The
   * row then reads "No printer" and the button says "Assign".
   */
  printerName?: string
  onEdit: () => void
  onToggle: () => void
  onAssign: () => void
}

/** Three columns on a tablet; on a phone, status and printer stand under the name. */
export function ProfileRow({ profile, printerName, onEdit, onToggle, onAssign }: ProfileRowProps) {
  const { name, enabled, capabilities } = profile
  const isTablet = useIsTablet()
  // Follows the order of TASKS and not that of the capabilities object. Receipts and bills
  // switched on give "Receipts, Bill printing"; with none on, the subtitle is an empty string.
  const tasks = TASKS.filter(({ flag }) => capabilities[flag]).map((task) => task.summary)
  const action = printerName ? 'Change' : 'Assign'
  // The outer Pressable makes the gaps between the controls open the editor too, while the status
  // and the button inside take their own presses. It is kept out of accessibility and keyboard
  // focus because it would otherwise swallow the inner controls as one element and repeat the edit
  // action of the SettingRow.
  return (
    <Pressable accessible={false} tabIndex={-1} onPress={onEdit} style={isTablet && styles.columns}>
      <View style={isTablet && styles.name}>
        <SettingRow
          title={name}
          subtitle={tasks.join(', ')}
          trailing={isTablet ? false : undefined}
          onPress={onEdit}
        />
      </View>
      <Row gap={0} style={isTablet ? styles.facts : [styles.inset, styles.below]}>
        <PressableOpacity
          accessibilityRole="switch"
          accessibilityLabel={`${name} enabled`}
          aria-checked={enabled}
          onPress={onToggle}
          style={styles.status}
        >
          <StatusBadge label={enabled ? 'Enabled' : 'Disabled'} tone={enabled ? 'success' : 'danger'} />
        </PressableOpacity>
        <Row gap={0} style={styles.printer}>
          <Label fill numberOfLines={2} tone={printerName ? 'plain' : 'muted'}>
            {printerName ?? 'No printer'}
          </Label>
          <Button
            compact
            variant="text"
            icon="chevron-forward"
            iconPosition="right"
            label={action}
            accessibilityLabel={`${action} printer for ${name}`}
            onPress={onAssign}
          />
        </Row>
      </Row>
    </Pressable>
  )
}

/**
 * Name and facts split the width 2 to 3, and within facts status and printer split 1 to 2. A row
 * 500 wide gives 200 to the name, 100 to the status and 200 to the printer. The minimum height
 * keeps the small badge easy to hit.
 */
const styles = StyleSheet.create({
  headings: { paddingVertical: SPACE.sm },
  columns: { flexDirection: 'row', alignItems: 'center' },
  inset: { paddingLeft: SPACE.lg },
  below: { paddingBottom: SPACE.sm },
  name: { flex: 2 },
  facts: { flex: 3 },
  status: { flex: 1, minHeight: TOUCH_SIZE, flexDirection: 'row', alignItems: 'center' },
  printer: { flex: 2 },
})
