/*
 * Turns a PDF into one picture per page, puts them into an element and opens the print dialog.
 * Pages are drawn one after another, which keeps their order, and the element is emptied and the
 * object URLs released even when a page fails.
 */
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs'

/**
 * PDF sizes count 72 points to the inch, so a page 612 points wide becomes 1275 pixels.
 */
const dotsPerPoint = 150 / 72

/** Draws every page as a picture into the element, which alone shows on paper, and opens the print dialog. */
export async function printPages(document: PDFDocumentProxy, paper: Element): Promise<void> {
  const pictures: HTMLImageElement[] = []
  try {
    for (let number = 1; number <= document.numPages; number++) {
      pictures.push(await drawPage(await document.getPage(number)))
    }
    paper.replaceChildren(...pictures)
    window.print()
  } finally {
    paper.replaceChildren()
    for (const picture of pictures) URL.revokeObjectURL(picture.src)
  }
}

async function drawPage(page: PDFPageProxy): Promise<HTMLImageElement> {
  const viewport = page.getViewport({ scale: dotsPerPoint })
  const canvas = document.createElement('canvas')
  canvas.width = viewport.width
  canvas.height = viewport.height
  await page.render({ canvas, viewport, intent: 'print' }).promise
  const content = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve))
  if (!content) throw new Error(`Page ${page.pageNumber} can't be drawn`)
  const picture = new Image()
  picture.src = URL.createObjectURL(content)
  await picture.decode()
  return picture
}
