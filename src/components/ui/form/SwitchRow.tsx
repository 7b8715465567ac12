import type { FieldValues } from 'react-hook-form'
import { StyleSheet, View } from 'react-native'

import { SettingRow, type SettingRowProps } from '@/components/ui/screen/SettingRow'
import { RADIUS } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

import { type Binding, useBinding } from './binding'

type RowProps = Pick<
  SettingRowProps,
  'title' | 'subtitle' | 'note' | 'icon' | 'leading' | 'disabled' | 'accessibilityLabel'
>

/** The whole row is the switch. */
export function SwitchRow({
  value,
  onChange,
  ...row
}: RowProps & { value: boolean; onChange: (value: boolean) => unknown }) {
  const { primary, outline, white } = usePalette()
  return (
    <SettingRow
      {...row}
      accessibilityRole="switch"
      accessibilityLabel={row.accessibilityLabel ?? row.title}
      aria-checked={value}
      onPress={() => onChange(!value)}
      trailing={
        <View style={[styles.track, value && styles.on, { backgroundColor: value ? primary : outline }]}>
          <View style={[styles.thumb, { backgroundColor: white }]} />
        </View>
      }
    />
  )
}

/** A yes or no of a form. */
export function SwitchField<Values extends FieldValues>({
  control,
  name,
  rules,
  ...row
}: Binding<Values> & RowProps) {
  const { value, onChange } = useBinding({ control, name, rules })
  return <SwitchRow {...row} value={Boolean(value)} onChange={onChange} />
}

const styles = StyleSheet.create({
  track: { width: 48, padding: 3, borderRadius: RADIUS.round },
  on: { alignItems: 'flex-end' },
  thumb: { width: 22, height: 22, borderRadius: RADIUS.round },
})
