/*
 * Holds the place of product variations with a notice that they are still to come, and offers a
 * button back to the items tab.
 */
import { router } from 'expo-router'

import { EmptyState } from '@/components/ui/EmptyState'

export function VariationsTab() {
  return (
    <EmptyState
      iconName="construct-outline"
      title="Variations Coming Soon"
      subtitle="Product variations management will allow you to create options like size, color, and other attributes for your products."
      actionIcon="arrow-back"
      actionLabel="Back to Items"
      onAction={() => router.navigate('/(auth)/(tabs)/items')}
    />
  )
}
