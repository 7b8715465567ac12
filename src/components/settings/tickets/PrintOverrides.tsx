import { PasscodeOverrideModal } from '@/components/team/PasscodeOverrideModal'
import { SwitchRow } from '@/components/ui/form/SwitchRow'
import { Label } from '@/components/ui/Label'
import { Notice } from '@/components/ui/Notice'
import { Section } from '@/components/ui/screen/Section'
import { useIsOnline } from '@/hooks/useIsOnline'
import { useTicketActionPolicyStore } from '@/store/useTicketActionPolicyStore'

import { ONLINE_ONLY, usePolicyChange } from './usePolicyChange'

const OVERRIDES = [
  {
    flag: 'requireBillReprintOverride',
    title: 'Protect bill reprints',
    subtitle: 'Allow the first bill print, then require an owner or manager PIN for every reprint.',
  },
  {
    flag: 'requireTicketPrintOverride',
    title: 'Protect ticket printing',
    subtitle: 'Require an owner or manager PIN before every manual ticket print.',
  },
  {
    flag: 'requireAddItemsOverride',
    title: 'Protect billed item changes',
    subtitle:
      'After a bill has been printed, require an owner or manager PIN before adding or changing items on that ticket.',
  },
] as const

function describeSource(loading: boolean, source: string | null): string {
  if (loading) return 'Synchronizing location policy...'
  if (source === 'fail-closed') return 'No cached policy; protected actions fail closed.'
  return `Policy source: ${source ?? 'not loaded'}`
}

export function PrintOverrides() {
  const { policy, loading, source } = useTicketActionPolicyStore()
  const isOnline = useIsOnline()
  const { requestPolicyChange, pad } = usePolicyChange()

  return (
    <Section
      title="Print overrides"
      description="Require an owner or manager PIN for protected printing and billed-ticket item changes in ticket details. These settings apply to every POS at this location."
    >
      <Label kind="caption" tone={source === 'fail-closed' ? 'warning' : 'muted'}>
        {describeSource(loading, source)}
      </Label>
      {!isOnline && <Notice icon="cloud-offline-outline" tone="warning" text={ONLINE_ONLY} />}
      <Section rows>
        {OVERRIDES.map(({ flag, ...texts }) => (
          <SwitchRow
            key={flag}
            {...texts}
            value={policy[flag]}
            disabled={loading || !isOnline}
            onChange={(value) => requestPolicyChange({ [flag]: value })}
          />
        ))}
      </Section>
      <PasscodeOverrideModal
        {...pad}
        title="Manager approval required"
        subtitle="Enter owner or manager passcode"
        invalidMessage="Enter a valid owner or manager PIN"
      />
    </Section>
  )
}
