import { createElement, Fragment } from 'react'
import { FadeIn, FadeOut } from 'react-native-reanimated'
import { toast } from 'sonner-native'
import { Fonts } from '@/constants/Fonts'

export type ToastText = string | { title: string; message: string }

export interface ToastHandle {
  /** Ends the toast before its time; does nothing when it has gone already. */
  hide(): void
}

export interface ToastOptions {
  /** Milliseconds. */
  duration: number
  /** Text is white on it. Grey when not given, which stands out in both themes. */
  backgroundColor?: string
}

let opened = 0

/** Plain text in the middle of the screen, drawn by the toast host of the root layout. */
export function openToast(
  text: ToastText,
  { duration, backgroundColor = '#333333' }: ToastOptions,
): ToastHandle {
  const [title, description] = typeof text === 'string' ? [text] : [text.title, text.message]
  const id = toast(title, {
    id: `toast-${++opened}`, // the host's own come round again, and an old handle would end a new toast
    description,
    duration,
    position: 'center',
    icon: createElement(Fragment), // in place of the usual one
    animation: { enter: FadeIn, exit: FadeOut }, // the usual ones do not exist in a browser
    style: {
      width: '92%',
      maxWidth: 480,
      minHeight: 64, // the host spaces toasts as if all were equally high
      marginHorizontal: 0,
      alignSelf: 'center',
      backgroundColor,
    },
    styles: {
      toastContent: { gap: 0 },
      title: { fontFamily: Fonts.bold, fontSize: 16, textAlign: 'center', color: '#ffffff' },
      description: { fontFamily: Fonts.regular, textAlign: 'center', color: '#ffffff' },
    },
  })
  return { hide: () => void toast.dismiss(id) }
}
