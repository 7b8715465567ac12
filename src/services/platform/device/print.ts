import { printToFileAsync } from 'expo-print'
import { shareAsync } from 'expo-sharing'

/** 80 mm in points, 72 to the inch. */
const ROLL_WIDTH = 227

/** Shares a page for an 80 mm roll. True when it was a PDF file that the user can send or print. */
export async function sharePdf(html: string): Promise<boolean> {
  const { uri } = await printToFileAsync({ html, width: ROLL_WIDTH })
  await shareAsync(uri, { UTI: '.pdf', mimeType: 'application/pdf' })
  return true
}
