import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { StatusBadge } from '@/components/ui/StatusBadge'
import type { ConnectivityReport, ConnectivityResult } from '@/services/domain/connectivity-test'

const CONNECTIONS: Record<string, string> = { wifi: 'Wifi', ethernet: 'Ethernet', cellular: 'Mobile data' }

const completionOf = (time: Date) =>
  `Test completed ${time.toLocaleDateString()} at ${time.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' })}`

interface ConnectivityReportSheetProps {
  /** Absent while the test runs. */
  report?: ConnectivityReport
  onClose: () => void
}

export function ConnectivityReportSheet({ report, onClose }: ConnectivityReportSheetProps) {
  return (
    <CenteredModalSheet
      visible
      size="compact"
      tabletHeight={520}
      title="Connectivity report"
      onClose={onClose}
    >
      <Page>
        <Section rows description={report && completionOf(report.completedAt)}>
          <ResultRow
            title="Internet connection"
            result={report?.internet}
            connected={CONNECTIONS[report?.connectionType ?? '']}
            disconnected="Offline"
          />
          <ResultRow
            title="Network connection"
            result={report?.network}
            connected={report?.ipAddress}
            disconnected="No IP address"
          />
          <ResultRow title="Dunox systems" result={report?.systems} />
        </Section>
        {report && (
          <Section rows title="Network details">
            <SettingRow title="Local IP" value={report.ipAddress || 'Unavailable'} />
            <SettingRow title="Subnet mask" value={report.subnetMask || 'Unavailable'} />
          </Section>
        )}
      </Page>
    </CenteredModalSheet>
  )
}

interface ResultRowProps {
  title: string
  result?: ConnectivityResult
  /** The subtitle in either case. */
  connected?: string | null
  disconnected?: string
}

function ResultRow({ title, result, connected, disconnected }: ResultRowProps) {
  if (!result) return <SettingRow title={title} trailing={<StatusBadge label="Testing..." />} />
  return (
    <SettingRow
      title={title}
      subtitle={result.isConnected ? connected : disconnected}
      trailing={<StatusBadge label={result.status} tone={result.isConnected ? 'success' : 'danger'} />}
    />
  )
}
