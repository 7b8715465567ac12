import { NavigationBar } from 'expo-navigation-bar'

/**
 * Dark buttons on the white that Android lays beneath them. The library names its styles after the buttons, although
 * its documentation says otherwise.
 */
export const lightenNavigationBar = (): void => NavigationBar.setStyle('dark')
