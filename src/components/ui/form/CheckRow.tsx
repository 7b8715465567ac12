import { Icon } from '@/components/ui/Icon'
import { SettingRow, type SettingRowProps } from '@/components/ui/screen/SettingRow'

const MARKS = {
  radio: ['radio-button-off', 'radio-button-on'],
  checkbox: ['square-outline', 'checkbox'],
} as const

interface CheckRowProps extends Omit<SettingRowProps, 'trailing'> {
  role?: keyof typeof MARKS
  isChecked: boolean
}

/** A row that is ticked, or chosen among its neighbours. */
export function CheckRow({ role = 'checkbox', isChecked, ...row }: CheckRowProps) {
  const mark = <Icon name={MARKS[role][isChecked ? 1 : 0]} size={24} tone={isChecked ? 'primary' : 'muted'} />
  return <SettingRow {...row} accessibilityRole={role} aria-checked={isChecked} trailing={mark} />
}
