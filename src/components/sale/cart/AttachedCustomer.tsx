import { StyleSheet } from 'react-native'

import { Icon } from '@/components/ui/Icon'
import { IconButton } from '@/components/ui/IconButton'
import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import { SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePOSCart } from '@/hooks/usePOSCart'
import { fullName } from '@/utils/names'

/** The customer of the sale. */
export function AttachedCustomer() {
  const customer = usePOSCart((cart) => cart.selectedCustomer)
  const setSelectedCustomer = usePOSCart((cart) => cart.setSelectedCustomer)
  const { borderColor } = usePalette()
  if (!customer) return null
  const name = fullName(customer.first_name, customer.last_name) || 'Unnamed Customer'
  return (
    <Row gap="sm" style={[styles.row, { borderColor }]}>
      <Icon name="person-outline" size={18} tone="muted" />
      <Label fill kind="strong" numberOfLines={1}>
        {name}
      </Label>
      <IconButton bare icon="close" label={`Remove ${name}`} onPress={() => setSelectedCustomer(null)} />
    </Row>
  )
}

const styles = StyleSheet.create({
  row: { paddingHorizontal: SPACE.lg, borderBottomWidth: StyleSheet.hairlineWidth },
})
