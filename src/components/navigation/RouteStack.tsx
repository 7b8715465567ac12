import { Stack, type NativeStackNavigationOptions } from 'expo-router'
import type { ComponentProps } from 'react'

import { guardScreen } from './RouteGuard'

interface RouteStackProps extends Pick<ComponentProps<typeof Stack>, 'layout'> {
  /** For all its screens. They draw their own header unless this says otherwise. */
  common?: NativeStackNavigationOptions
  /** By the name of the route's file. */
  options?: Record<string, NativeStackNavigationOptions>
}

/** The stack of a signed-in folder: each of its screens asks for the right that the table of routes gives it. */
export const RouteStack = ({ common, options, layout }: RouteStackProps) => (
  <Stack
    layout={layout}
    screenLayout={guardScreen}
    screenOptions={({ route }) => ({ headerShown: false, ...common, ...options?.[route.name] })}
  />
)
