import { Image, type ImageSourcePropType, StyleSheet } from 'react-native'

import { Avatar } from '@/components/ui/Avatar'
import type { GlyphName } from '@/components/ui/glyph'
import type { PaymentMethodId } from '@/constants/payment-methods'
import { RADIUS, TOUCH_SIZE } from '@/constants/layout'

const selcom = require('../../../../assets/logos/selcom.png')

const LOGOS: Partial<Record<PaymentMethodId, ImageSourcePropType>> = {
  vodaLipa: require('../../../../assets/logos/voda.png'),
  airtelLipa: require('../../../../assets/logos/Airtel_Africa_logo.png'),
  tigoLipa: require('../../../../assets/logos/tigo.png'),
  halotel: require('../../../../assets/logos/halotel.png'),
  selcomPay: selcom,
  selcom,
}

/** For providers without a logo. Those missing here take cards. */
const ICONS: Partial<Record<PaymentMethodId, GlyphName>> = {
  piki: 'car-outline',
  dukaDirect: 'storefront-outline',
  chatSoko: 'chatbubbles-outline',
}

/** Without an id, of a provider that the register does not know. */
export function ProviderTile({ id }: { id?: PaymentMethodId }) {
  const logo = id && LOGOS[id]
  if (logo) return <Image aria-hidden source={logo} resizeMode="contain" style={styles.logo} />
  const icon = id ? (ICONS[id] ?? 'card-outline') : 'wallet-outline'
  return <Avatar square name="" icon={icon} size={TOUCH_SIZE} />
}

const styles = StyleSheet.create({ logo: { width: TOUCH_SIZE, height: TOUCH_SIZE, borderRadius: RADIUS.sm } })
