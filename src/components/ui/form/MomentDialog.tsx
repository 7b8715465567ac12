import { set } from 'date-fns/set'
import { useLayoutEffect } from 'react'
import { Keyboard, Platform } from 'react-native'
import { configureFonts, MD3DarkTheme, MD3LightTheme, ThemeProvider } from 'react-native-paper'
import { DatePickerModal, en, registerTranslation, TimePickerModal } from 'react-native-paper-dates'

import { useLayer } from '@/components/ui/layers'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'
import { useBackAction } from '@/hooks/useBackAction'
import { useThemeMode } from '@/store/app-state'

registerTranslation('en', en)
const fonts = configureFonts({ config: { fontFamily: Fonts.regular } })

export interface MomentDialogProps {
  /** Which part of the moment is picked; the other part stays. */
  mode: 'date' | 'time'
  value: Date
  label?: string
  earliest?: Date
  latest?: Date
  onPick: (moment: Date) => void
  onClose: () => void
}

/** The calendar or the clock. It is loaded when it is first opened. */
export default function MomentDialog({
  mode,
  value,
  label,
  earliest,
  latest,
  onPick,
  onClose,
}: MomentDialogProps) {
  const { primary, onPrimary, text, modalSurface, modalBackdrop: backdrop } = usePalette()
  const theme = useThemeMode() === 'dark' ? MD3DarkTheme : MD3LightTheme
  const elevation = { ...theme.colors.elevation, level3: modalSurface }
  const colors = { ...theme.colors, primary, onPrimary, onSurface: text, elevation, backdrop }
  useBackAction(onClose)
  // Before Android 11 a tap on the calendar only takes the focus from a field beneath it. The unseen field that listens
  // for a scanner takes the focus again each time, so no tap would ever pick a day.
  useLayer(Platform.OS === 'android')
  useLayoutEffect(() => {
    if (Platform.OS === 'android') Keyboard.dismiss()
  }, [])
  const pick = (part: Parameters<typeof set>[1]) => {
    onClose()
    onPick(set(value, part))
  }
  const dialog = { visible: true, locale: 'en', label, onDismiss: onClose }

  return (
    <ThemeProvider theme={{ ...theme, colors, fonts }}>
      {mode === 'time' ? (
        <TimePickerModal
          {...dialog}
          hours={value.getHours()}
          minutes={value.getMinutes()}
          onConfirm={(time) => pick({ ...time, seconds: 0, milliseconds: 0 })}
        />
      ) : (
        <DatePickerModal
          {...dialog}
          mode="single"
          startWeekOnMonday
          // What is typed is read as month, day, year, and the 31st month as one of a later year.
          allowEditing={false}
          date={value}
          validRange={{ startDate: earliest, endDate: latest }}
          onConfirm={({ date }) =>
            date
              ? pick({ year: date.getFullYear(), month: date.getMonth(), date: date.getDate() })
              : onClose()
          }
        />
      )}
    </ThemeProvider>
  )
}
