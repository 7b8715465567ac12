let frame: HTMLIFrameElement | undefined

/** A browser makes no files of its own, but its print dialog offers a PDF beside the printers. */
export async function sharePdf(html: string): Promise<boolean> {
  // The last page stays until the next one: some browsers print it only after `print` has returned.
  frame?.remove()
  frame = document.createElement('iframe')
  frame.ariaHidden = 'true'
  frame.style.cssText = 'position: fixed; left: -100vw; width: 80mm; height: 0; border: 0'
  frame.srcdoc = html
  const loaded = new Promise((resolve) => frame?.addEventListener('load', resolve, { once: true }))
  document.body.append(frame)
  await loaded

  const page = frame.contentDocument!
  // A roll has no page length, and browsers know no other paper. Paper is measured in whole points.
  const height = page.documentElement.scrollHeight + 2
  page.head.append(
    Object.assign(page.createElement('style'), { textContent: `@page { size: 80mm ${height}px }` }),
  )
  frame.contentWindow!.print()
  return false
}
