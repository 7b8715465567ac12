import { printToFileAsync } from 'expo-print'
import { shareAsync } from 'expo-sharing'

/** 80 mm, of which the printing system counts 72 to the inch. */
const ROLL_WIDTH = 227

/** Gives the user a page for an 80 mm roll. True when that was a PDF file, to be sent or printed by other apps. */
export async function sharePdf(html: string): Promise<boolean> {
  const { uri } = await printToFileAsync({ html, width: ROLL_WIDTH })
  await shareAsync(uri, { UTI: '.pdf', mimeType: 'application/pdf' })
  return true
}
