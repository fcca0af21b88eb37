import type { Page } from 'playwright-core'
import { parseRecord } from '@common/record-text'
import type { DataModelEntry } from '@common/wire/data-model'

/** The data sets of a form, as the designer at this address gets them. */
export async function dataSetsAt(page: Page, address: string): Promise<DataModelEntry[]> {
  const asked = page.waitForResponse(/design_datamodel/)
  await page.goto(address)
  const { result } = (await (await asked).json()) as { result: string }
  return parseRecord<{ list: DataModelEntry[] }>(result).list
}
