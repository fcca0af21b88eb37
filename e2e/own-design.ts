import type { Page } from 'playwright-core'

/** A design as it is stored: walks write only the settings that they need. */
export interface StoredDesign {
  form?: Record<string, unknown>
  list: Record<string, unknown>[]
}

/**
 * From now on every form that this browser opens is drawn from the given design. Data sets, records and rights stay
 * those of the demo form that the route names.
 */
export async function serveDesign(page: Page, design: StoredDesign): Promise<void> {
  const result = { formcontrols: JSON.stringify(design), btnstatus: '[]' }
  await page
    .context()
    .route(/getdesignmodel/, (route) => route.fulfill({ json: { bsuc: true, msg: '', result, result1: [] } }))
}
