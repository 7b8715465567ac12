import { EmptyState } from '@/components/ui/EmptyState'
import { handleBack } from '@/services/domain/app-functions'

import { Screen } from './Screen'

interface IncompleteRouteProps {
  title: string
  /** What the screen before this one would have handed over. */
  missing: string
  /** Where to find it. */
  hint: string
}

/** For a route that was opened by its address alone. */
export const IncompleteRoute = ({ title, missing, hint }: IncompleteRouteProps) => (
  <Screen title={title} onBack={handleBack}>
    <EmptyState
      iconName="help-circle-outline"
      title={missing}
      subtitle={hint}
      actionLabel="Back"
      actionIcon="arrow-back"
      onAction={handleBack}
    />
  </Screen>
)
