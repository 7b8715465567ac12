import type { NativeStackNavigationOptions } from 'expo-router'

import { RouteStack } from './RouteStack'

const fromBottom: NativeStackNavigationOptions = { animation: 'slide_from_bottom' }
const fullScreen: NativeStackNavigationOptions = { presentation: 'fullScreenModal', ...fromBottom }
/** For a screen that draws a card of its own over the one below. */
const transparent: NativeStackNavigationOptions = { presentation: 'transparentModal' }

/** All others are plain sheets. */
const OPTIONS: Record<string, NativeStackNavigationOptions> = {
  reconciliation: fullScreen,
  'create-customer': fullScreen,
  'create-category': transparent,
  'parent-category-selection': transparent,
  'manage-stock': { ...transparent, ...fromBottom },
  'adjust-stock': { ...transparent, ...fromBottom },
  'add-variation': { ...transparent, ...fromBottom },
  'edit-variation': { ...transparent, ...fromBottom },
  'barcode-scanner': fromBottom,
  'gemini-description-modal': fromBottom,
  'category-details': fromBottom,
  'custom-unit': fromBottom,
  'unit-detail': fromBottom,
  'payment-settings': fromBottom,
  // The sale is over: there is nothing to go back to.
  'payment-success': { ...fromBottom, gestureEnabled: false },
  'loyalty-qualification': { animation: 'slide_from_right' },
}

/** Each modal draws its own header. */
export const ModalsLayout = () => <RouteStack common={{ presentation: 'modal' }} options={OPTIONS} />
