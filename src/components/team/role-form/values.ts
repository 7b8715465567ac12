import { createCustomRoleStarterPermissions } from '@/services/domain/team-permissions'
import { randomUUID } from '@/services/platform/device/random'
import { parseAmount } from '@/utils/amount'

export const DEFAULT_LEVEL = 10

export const createRoleFormData = () => ({
  id: randomUUID(),
  name: '',
  description: '',
  level: String(DEFAULT_LEVEL),
  permissions: createCustomRoleStarterPermissions(),
})

export type RoleFormValues = ReturnType<typeof createRoleFormData>

export const toNewRole = ({ name, description, level, ...others }: RoleFormValues) => ({
  ...others,
  name: name.trim(),
  description: description.trim(),
  level: parseAmount(level) || DEFAULT_LEVEL,
})
