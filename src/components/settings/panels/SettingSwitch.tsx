import type { ComponentProps } from 'react'

import { SwitchRow } from '@/components/ui/form/SwitchRow'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'

/** Only who may change the settings can turn it. */
export function SettingSwitch({ onChange, ...row }: ComponentProps<typeof SwitchRow>) {
  const may = usePermissionGuard('settings')
  return <SwitchRow {...row} onChange={(value) => may('update') && onChange(value)} />
}
