/** Prints one element of the page with the page's own styles. */
export function printElement(element: HTMLElement): void {
  const frame = document.createElement('iframe')
  frame.style.cssText = 'position:fixed;width:0;height:0;border:0'
  document.body.append(frame)
  const page = frame.contentWindow
  if (!page) return frame.remove()

  // The frame must outlast the printing, since it holds the document being printed.
  page.addEventListener('afterprint', () => frame.remove())
  const styles = document.querySelectorAll('style, link[rel="stylesheet"]')
  page.document.head.append(...[...styles].map((style) => style.cloneNode(true)))
  page.document.body.className = document.body.className
  page.document.body.append(element.cloneNode(true))
  // Copied links load anew. A failed one counts as ready too, or a single missing sheet would keep
  // the page from ever printing. Without links, printing follows at once.
  const sheets = [...page.document.querySelectorAll('link')].map(
    (link) => new Promise((ready) => (link.onload = link.onerror = ready)),
  )
  void Promise.all(sheets).then(() => page.print())
}
