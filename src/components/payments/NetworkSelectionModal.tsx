import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { CheckRow } from '@/components/ui/form/CheckRow'
import type { GlyphName } from '@/components/ui/glyph'
import { QueryList } from '@/components/ui/list/QueryList'

export interface LipaNambaNetwork {
  id: string
  name: string
  description: string
  icon: GlyphName
}

const icon = 'phone-portrait-outline'
const NETWORKS: LipaNambaNetwork[] = [
  { id: 'vodacom', name: 'Voda Lipa', description: 'Vodacom M-Pesa', icon },
  { id: 'airtel', name: 'Airtel Lipa', description: 'Airtel Money', icon },
  { id: 'tigo', name: 'Tigo Lipa', description: 'Tigo Pesa', icon },
]
const NONE_FOUND = { title: 'No networks found' }

/** The network that a name speaks of: "Voda Lipa", "VODACOM". */
export const findNetworkId = (name: string): string | undefined =>
  NETWORKS.find(({ id }) => name.toLowerCase().includes(id === 'vodacom' ? 'voda' : id))?.id

const textsOf = ({ name, description }: LipaNambaNetwork) => [name, description]

interface NetworkSelectionModalProps {
  visible: boolean
  selectedNetworkId?: string
  onSelectNetwork: (network: LipaNambaNetwork) => void
  onClose: () => void
}

/** To which network's till was it paid? */
export function NetworkSelectionModal({
  selectedNetworkId,
  onSelectNetwork,
  ...sheet
}: NetworkSelectionModalProps) {
  return (
    <CenteredModalSheet {...sheet} title="Select Network" size="compact" tabletHeight={420}>
      <QueryList
        rows={NETWORKS}
        keyOf={({ id }) => id}
        search={{ textsOf, noMatch: NONE_FOUND }}
        empty={NONE_FOUND}
        renderRow={(network) => (
          <CheckRow
            role="radio"
            icon={network.icon}
            title={network.name}
            subtitle={network.description}
            isChecked={network.id === selectedNetworkId}
            isSelected={network.id === selectedNetworkId}
            onPress={() => {
              onSelectNetwork(network)
              sheet.onClose()
            }}
          />
        )}
      />
    </CenteredModalSheet>
  )
}
