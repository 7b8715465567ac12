export const printersUnavailableReason =
  'A browser cannot reach network or Bluetooth printers. Use the Android app to print on them.'
