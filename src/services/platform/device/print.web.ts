let frame: HTMLIFrameElement | undefined

/** Opens the browser's print dialog, which can also save a PDF. */
export async function sharePdf(html: string): Promise<boolean> {
  // Some browsers print only after `print` has returned. So a page is removed when the next one comes.
  frame?.remove()
  frame = document.createElement('iframe')
  frame.ariaHidden = 'true'
  frame.style.cssText = 'position: fixed; left: -100vw; width: 80mm; height: 0; border: 0'
  frame.srcdoc = html
  const loaded = new Promise((resolve) => frame?.addEventListener('load', resolve, { once: true }))
  document.body.append(frame)
  await loaded

  const page = frame.contentDocument!
  // Browsers need a page length, so the paper is as long as its text. They measure paper in whole points.
  const height = page.documentElement.scrollHeight + 2
  page.head.append(
    Object.assign(page.createElement('style'), { textContent: `@page { size: 80mm ${height}px }` }),
  )
  frame.contentWindow!.print()
  return false
}
