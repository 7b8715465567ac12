import { StyleSheet } from 'react-native'

import { EmptyState } from '@/components/ui/EmptyState'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { ThemedView } from '@/components/ui/ThemedView'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'
import type { PermissionResource } from '@/types/team'

const MESSAGES: Record<PermissionResource, string> = {
  pos: 'Your role does not have permission to use the POS.',
  team: 'Your assigned role does not have permission to view or manage team settings.',
  reports: 'Your role does not have permission to view reports.',
  inventory: 'Your role does not have permission to view inventory.',
  customers: 'Your role does not have permission to view customers.',
  settings: 'Your role does not have permission to view settings.',
}

interface RestrictedViewProps {
  resource: PermissionResource
  onLeave?: () => void
}

/** Stands in the place of what the operator may not read. */
export function RestrictedView({ resource, onLeave }: RestrictedViewProps) {
  const palette = usePalette()
  return (
    <ThemedView style={styles.screen}>
      <EmptyState
        iconName="lock-closed-outline"
        iconColor={palette.error}
        title={resource === 'inventory' ? 'Inventory access restricted' : 'Access Restricted'}
        subtitle={MESSAGES[resource]}
      />
      {onLeave && (
        <PressableOpacity onPress={onLeave} style={styles.leave}>
          <ThemedText style={styles.leaveText}>Return to POS</ThemedText>
        </PressableOpacity>
      )}
    </ThemedView>
  )
}

const styles = StyleSheet.create({
  screen: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  leave: { minHeight: 48, justifyContent: 'center', paddingHorizontal: 24 },
  leaveText: { fontSize: 16, fontFamily: Fonts.bold },
})
