import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useStore } from 'zustand'
import { DialogButton, DialogCard } from '@/components/ui/DialogCard'
import { useTimeout } from '@/hooks/useTimeout'
import {
  alertQueue,
  answerAlert,
  isMereNotice,
  type AlertButton,
  type QueuedAlert,
} from '@/services/platform/device/alert-queue'
import { useIsClockGateLocked } from '@/store/useTeamStore'

/** An alert takes no press at first: a finger on its way elsewhere would answer it unread. */
const GLANCE_MS = 400

/** Shows the alerts of a browser, one after another, above everything. Mounted once, by the root layout. */
export function AlertHost() {
  const alert = useStore(alertQueue, ({ alerts }) => alerts[0])
  const isGateLocked = useIsClockGateLocked()
  if (!alert) return null
  // A new dialog for each alert, so that it lies above any modal opened since the last one. Over the PIN pad only
  // mere notices are shown: an alert with choices waits beneath it.
  const isAbovePad = isGateLocked && isMereNotice(alert)
  return <AlertDialog key={`${alert.id}:${isAbovePad}`} alert={alert} />
}

function AlertDialog({ alert: { id, title, message, buttons } }: { alert: QueuedAlert }) {
  // As with the system's own alerts, Back works only as "Cancel" or as the only button.
  const wayOut = buttons.find(({ style }) => style === 'cancel') ?? (buttons.length === 1 && buttons[0])
  const [isSeen, setSeen] = useState(false)
  useTimeout(() => setSeen(true), GLANCE_MS)

  return (
    <DialogCard
      visible
      title={title}
      description={message}
      onBack={() => {
        if (wayOut) answerAlert(id, wayOut)
      }}
    >
      <View style={[styles.buttons, buttons.length <= 2 && styles.row, !isSeen && styles.unseen]}>
        {buttons.map((button) => (
          <DialogButton
            key={button.text}
            text={button.text}
            look={lookOf(button)}
            onPress={() => answerAlert(id, button)}
          />
        ))}
      </View>
    </DialogCard>
  )
}

const lookOf = ({ style }: AlertButton) => {
  if (style === 'destructive') return 'destructive'
  return style === 'cancel' ? 'default' : 'primary'
}

const styles = StyleSheet.create({
  buttons: { gap: 10 },
  row: { flexDirection: 'row' },
  unseen: { pointerEvents: 'none' },
})
