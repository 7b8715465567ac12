import { useLocalSearchParams } from 'expo-router'
import type { ReactNode } from 'react'

import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { QueryView } from '@/components/ui/list/QueryView'
import { useItem } from '@/hooks/queries/useItems'
import { handleBack } from '@/services/domain/app-functions'
import type { ItemVariation } from '@/types/catalog'

interface AddressedVariationProps {
  /** Of the sheet that stands in while there is no variation. */
  title: string
  children: (variation: ItemVariation) => ReactNode
}

/** The stored variation that a route's `itemId` and `variationId` name. */
export function AddressedVariation({ title, children }: AddressedVariationProps) {
  const { itemId = '', variationId } = useLocalSearchParams<{ itemId?: string; variationId?: string }>()
  const item = useItem(itemId)
  const variation = item.data?.variations?.find(({ id }) => id === variationId)
  if (variation) return children(variation)
  return (
    <CenteredModalSheet visible fitsContent size="compact" title={title} onClose={handleBack}>
      <QueryView
        query={{ ...item, data: variation, isPending: item.isLoading }}
        missing="Variation not found"
      >
        {children}
      </QueryView>
    </CenteredModalSheet>
  )
}
