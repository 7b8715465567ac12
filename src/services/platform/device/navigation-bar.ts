import { NavigationBar } from 'expo-navigation-bar'

/**
 * Dark buttons on white. The app reaches under the bar, so Android itself lays the white beneath them. The library
 * names its styles after the buttons, whatever its documentation says.
 */
export const lightenNavigationBar = (): void => NavigationBar.setStyle('dark')
