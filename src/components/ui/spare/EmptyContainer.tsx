/*
 * Shows a centred card with a title, a message and one button, for a place that has nothing else
 * to show. When there is an address and the message holds the link words, `LinkedMessage` draws
 * the message with those words pressable; otherwise it stays plain text.
 */
import { StyleSheet, Text, View } from 'react-native'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { CaptionMedium, CardTitle } from '@/components/ui/spare/Typography'
import { Fonts } from '@/constants/Fonts'
import { openAddress } from '@/services/platform/device/links'

/**
 * Both searched for and drawn. The match is exact, so "learn more" stays plain text.
 */
const LINK_WORDS = 'Learn more'
const BLUE = '#007AFF'

interface EmptyContainerProps {
  title: string
  /** Its words "Learn more" become a link to `learnMoreUrl`. */
  message: string
  buttonText: string
  onButtonPress: () => void
  learnMoreUrl?: string
}

export function EmptyContainer({
  title,
  message,
  buttonText,
  onButtonPress,
  learnMoreUrl,
}: EmptyContainerProps) {
  return (
    <View style={styles.card}>
      <CardTitle>{title}</CardTitle>
      <CaptionMedium style={styles.message}>
        {learnMoreUrl && message.includes(LINK_WORDS) ? (
          <LinkedMessage message={message} address={learnMoreUrl} />
        ) : (
          message
        )}
      </CaptionMedium>
      <PressableOpacity onPress={onButtonPress} style={styles.button}>
        <ThemedText style={styles.buttonText}>{buttonText}</ThemedText>
      </PressableOpacity>
    </View>
  )
}

/**
 * Returns bare pieces instead of a view, so that they flow as one paragraph inside the surrounding
 * caption.
 */
function LinkedMessage({ message, address }: { message: string; address: string }) {
  // Relies on the caller's check that the words are there. "No files. Learn more here" gives "No
  // files. " and " here".
  const [before, after] = message.split(LINK_WORDS)
  // A failed opening is only logged; without the catch it would be an unhandled rejection.
  const open = () =>
    openAddress(address).catch((error: unknown) => console.error("Couldn't load page", error))
  return (
    <>
      {before}
      <Text accessibilityRole="link" onPress={open} style={styles.link}>
        {LINK_WORDS}
      </Text>
      {after}
    </>
  )
}

const styles = StyleSheet.create({
  card: {
    width: '100%',
    alignItems: 'center',
    padding: 40,
    borderWidth: 1,
    borderColor: '#f0f0f0',
    borderRadius: 10,
  },
  message: { marginBottom: 40, fontSize: 16, lineHeight: 22, textAlign: 'center' },
  link: { color: BLUE },
  button: { padding: 20, borderRadius: 5, backgroundColor: BLUE },
  buttonText: { color: '#ffffff', fontSize: 16, fontFamily: Fonts.bold },
})
