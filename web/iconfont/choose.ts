/** What a page that embeds the picker offers it: its components, found by their ids. */
interface ComponentPage {
  zolvaComponents?: { get(id: string): { setValue?(value: string): void; close?(): void } | undefined }
}

/** Hands the icon's classes to the page that embeds the picker and closes its window. */
export function choose(glyph: Element, embedding: unknown): void {
  const components = registryOf(embedding as ComponentPage)
  const classes = [...glyph.classList].filter((name) => name !== 'icon').join(' ')
  components?.get('txt_img')?.setValue?.(classes)
  components?.get('frm_mywindow')?.close?.()
}

function registryOf(page: ComponentPage): ComponentPage['zolvaComponents'] {
  try {
    return page.zolvaComponents
  } catch {
    // A page of another origin keeps its components to itself.
    return undefined
  }
}
