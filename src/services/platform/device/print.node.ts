/** There is nobody to show them to: what was printed stays here. */
export const printedPages: string[] = []

export async function sharePdf(html: string): Promise<boolean> {
  printedPages.push(html)
  return true
}
