import { useEffect, useState } from 'react'
import { Animated, Keyboard, useWindowDimensions, type KeyboardEvent } from 'react-native'

const GAP_ABOVE_KEYBOARD = 12
const RESIZE_DURATION = 180
const KEYBOARD_DURATION = 220

interface Options {
  visible: boolean
  baseHeight: number
  /** The least that an open keyboard leaves. */
  minHeight: number
  /** Distance of the card from the top of the window. */
  top: number
}

/** The animated height of a card that shrinks while the on-screen keyboard would cover its lower end. */
export function useKeyboardAwareHeight({ visible, baseHeight, minHeight, top }: Options): Animated.Value {
  const { height: windowHeight } = useWindowDimensions()
  const [animatedHeight] = useState(() => new Animated.Value(baseHeight))

  useEffect(() => {
    if (visible) animateTo(animatedHeight, baseHeight, RESIZE_DURATION)
    else animatedHeight.setValue(baseHeight) // also stops what is running
  }, [animatedHeight, baseHeight, visible])

  useEffect(() => {
    if (!visible) return

    const follow = (height: number, event?: Partial<KeyboardEvent>) =>
      animateTo(animatedHeight, height, event?.duration || KEYBOARD_DURATION)

    const opened = Keyboard.addListener('keyboardDidShow', (event) => {
      const keyboardTop = event.endCoordinates.screenY ?? windowHeight - event.endCoordinates.height
      follow(Math.min(baseHeight, Math.max(minHeight, keyboardTop - top - GAP_ABOVE_KEYBOARD)), event)
    })
    const closed = Keyboard.addListener('keyboardDidHide', (event) => follow(baseHeight, event))
    return () => {
      opened.remove()
      closed.remove()
    }
  }, [animatedHeight, baseHeight, minHeight, top, visible, windowHeight])

  return animatedHeight
}

const animateTo = (value: Animated.Value, toValue: number, duration: number) =>
  Animated.timing(value, { toValue, duration, useNativeDriver: false }).start()
