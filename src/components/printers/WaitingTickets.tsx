/*
 * Warns about print jobs that carry a failure reason and lets staff act on them. The print jobs
 * store is the one source: while it holds at least one such job, a red banner counts them and
 * names the reasons, and a tap opens a sheet that lists them. Dropping asks for confirmation
 * first, while printing goes straight to the waiting-jobs service. Local state holds just whether
 * the sheet is open, so banner and list follow the store as jobs leave it.
 */
import { useState } from 'react'
import { Pressable, StyleSheet } from 'react-native'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { confirm } from '@/components/ui/confirm'
import { Row } from '@/components/ui/layout'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { withoutAdvice } from '@/services/domain/printing/bluetooth/connections'
import { dropPrintJobs, printNow } from '@/services/domain/printing/waiting-jobs'
import { type PrintJob, usePrintJobsStore } from '@/store/usePrintJobsStore'
import { counted } from '@/utils/counted'

/**
 * A job without a reason is left out of the banner and the list. The test is for undefined, so
 * even an empty reason would count as stuck.
 */
const isStuck = ({ reason }: PrintJob) => reason !== undefined

/** Shown while kitchen tickets are not on paper, with the reason. */
export function WaitingTickets() {
  // The filter stays outside the selector: it builds a new array on each call, which the store's
  // comparison by identity would take for a change.
  const waiting = usePrintJobsStore((state) => state.jobs).filter(isStuck)
  return waiting.length > 0 ? <Banner waiting={waiting} /> : null
}

/** Goes with the last ticket and closes its list: the next waiting ticket must not open that over a sale. */
function Banner({ waiting }: { waiting: readonly PrintJob[] }) {
  const [isOpen, setOpen] = useState(false)
  // The Set names a reason once however many tickets share it: three jobs whose shortened reasons
  // are A, A and B read "A, B". The default '' is there for the type, as jobs without a reason
  // were filtered out before.
  const reasons = [...new Set(waiting.map(({ reason = '' }) => withoutAdvice(reason)))]
  return (
    <>
      <Pressable role="button" onPress={() => setOpen(true)} style={styles.banner}>
        <ThemedText style={styles.text}>
          {`${counted(waiting.length, 'kitchen ticket')} not printed yet: ${reasons.join(', ')}`}
        </ThemedText>
      </Pressable>
      {isOpen && <WaitingTicketsSheet waiting={waiting} onClose={() => setOpen(false)} />}
    </>
  )
}

/**
 * Works on the jobs that were listed at the tap. A ticket that gets stuck while the question is
 * open is therefore not dropped along with "Drop all".
 */
async function drop(jobs: readonly PrintJob[], what: string) {
  const isSure = await confirm({
    title: 'Drop Tickets',
    message: `The kitchen will not get ${what} from this register.`,
    confirmText: 'Drop',
    isDestructive: true,
  })
  if (isSure) await dropPrintJobs(jobs.map(({ id }) => id))
}

function WaitingTicketsSheet({ waiting, onClose }: { waiting: readonly PrintJob[]; onClose: () => void }) {
  // A single job with a doubtfulPrinterId changes the advice for the whole list, since printing
  // everything again could then put a ticket on paper twice.
  return (
    <CenteredModalSheet
      visible
      fitsContent
      closesAtTap
      size="compact"
      title="Not Printed Yet"
      onClose={onClose}
    >
      <Page>
        <Section
          rows
          description={
            waiting.some(({ doubtfulPrinterId }) => doubtfulPrinterId)
              ? 'Some may be on paper. Drop those, and print the others again.'
              : 'They print by themselves, the oldest first, as soon as their printer is ready.'
          }
        >
          {waiting.map((job) => (
            <SettingRow
              key={job.id}
              title={job.title}
              subtitle={`${new Date(job.createdAt).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' })} • ${job.reason}`}
              actions={
                <Button
                  compact
                  variant="text"
                  label="Drop"
                  accessibilityLabel={`Drop ${job.title}`}
                  onPress={() => drop([job], `"${job.title}"`)}
                />
              }
            />
          ))}
        </Section>
        <Row>
          <Button fill variant="danger" label="Drop all" onPress={() => drop(waiting, 'these tickets')} />
          <Button fill label="Print now" onPress={printNow} />
        </Row>
      </Page>
    </CenteredModalSheet>
  )
}

const styles = StyleSheet.create({
  banner: {
    minHeight: 44,
    justifyContent: 'center',
    paddingHorizontal: 16,
    paddingVertical: 8,
    backgroundColor: '#D30000',
  },
  text: { fontSize: 14, fontFamily: Fonts.bold, textAlign: 'center', color: '#ffffff' },
})
