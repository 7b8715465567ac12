import { Linking } from 'react-native'
import { openBrowserAsync } from 'expo-web-browser'

/** Opens an address on top of the app; settles when the browser has been opened or closed. */
export const openInAppBrowser = (address: string) => openBrowserAsync(address)

/** Hands an address (web, mail, phone) to whichever app the device has for it. */
export const openAddress = (address: string) => Linking.openURL(address)
