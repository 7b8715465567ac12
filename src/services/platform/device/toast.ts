import { createElement, Fragment } from 'react'
import { FadeIn, FadeOut } from 'react-native-reanimated'
import { toast } from 'sonner-native'
import { Fonts } from '@/constants/Fonts'

export type ToastText = string | { title: string; message: string }

export interface ToastHandle {
  /** Closes the toast early. Does nothing when it is gone. */
  hide(): void
}

export interface ToastOptions {
  /** Milliseconds. */
  duration: number
  /** Behind white text. Grey by default, which stands out in both themes. */
  backgroundColor?: string
}

let opened = 0

/** Shows plain text in the middle of the screen. */
export function openToast(
  text: ToastText,
  { duration, backgroundColor = '#333333' }: ToastOptions,
): ToastHandle {
  const [title, description] = typeof text === 'string' ? [text] : [text.title, text.message]
  const id = toast(title, {
    id: `toast-${++opened}`, // the library reuses its ids, and an old handle would close a new toast
    description,
    duration,
    position: 'center',
    icon: createElement(Fragment), // no icon
    animation: { enter: FadeIn, exit: FadeOut }, // the library's own are missing in a browser
    style: {
      width: '92%',
      maxWidth: 480,
      minHeight: 64, // the library places toasts as if all had the same height
      marginHorizontal: 0,
      alignSelf: 'center',
      backgroundColor,
      pointerEvents: 'none', // in a browser, it fades out outside its untouchable place
    },
    styles: {
      toastContent: { gap: 0 },
      title: { fontFamily: Fonts.bold, fontSize: 16, textAlign: 'center', color: '#ffffff' },
      description: { fontFamily: Fonts.regular, textAlign: 'center', color: '#ffffff' },
    },
  })
  return { hide: () => void toast.dismiss(id) }
}
