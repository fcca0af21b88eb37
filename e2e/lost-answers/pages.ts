import type { Page } from 'playwright-core'
import { frameworkHandler } from '@common/addresses'
import { findOperation } from '@common/operations'
import { operations } from '../../server/operations'

export type Values = Record<string, unknown>

/**
 * Asks for an operation as scripts in a page of the client do, so that the request has the client's own names, encoding
 * and headers. Gives what the page was told, and as a text what failed.
 */
export function askInPage(page: Page, operation: string, values: Values): Promise<unknown> {
  const texts = Object.entries(values).flatMap(([name, value]) =>
    value === undefined ? [] : [[name, typeof value === 'string' ? value : JSON.stringify(value)]],
  )
  const { plain } = operations.find(({ name }) => name === operation)?.declaration ?? {}
  const sent = JSON.stringify(Object.fromEntries(texts))
  // Some are asked for by the phone app alone, or by an address.
  const call = findOperation(operation)
    ? `getSysRemotDataAsync({ type: '${operation}', method: 'post' }, ${sent})`
    : `getRemotDataAsync('${frameworkHandler}?type=${operation}', 'post', ${plain ? sent : `activehost.encodeObj(${sent})`})`
  const late = "new Promise((tell) => setTimeout(tell, 5000, 'nothing for 5 seconds'))"
  return page.evaluate(`Promise.race([activehost.${call}.then(({ data }) => data, String), ${late}])`)
}
