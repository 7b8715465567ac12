/** The pages that would have been printed, for tests. */
export const printedPages: string[] = []

export async function sharePdf(html: string): Promise<boolean> {
  printedPages.push(html)
  return true
}
