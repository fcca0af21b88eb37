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
  const call =
    plain && !findOperation(operation)
      ? `getRemotDataAsync('${frameworkHandler}?type=${operation}', 'post'`
      : `getSysRemotDataAsync({ type: '${operation}', method: 'post' }`
  return page.evaluate(
    `activehost.${call}, ${JSON.stringify(Object.fromEntries(texts))}).then(({ data }) => data, String)`,
  )
}
