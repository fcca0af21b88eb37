import type { Page } from 'playwright-core'
import { frameworkHandler } from '@common/addresses'
import { findOperation } from '@common/operations'
import { operations } from '../../server/operations'

export type Values = Record<string, unknown>

/**
 * Asks for an operation as scripts in a page of the client do, so that the request has the client's own names, encoding
 * and headers. Ends also when no answer came.
 */
export async function askInPage(page: Page, operation: string, values: Values): Promise<unknown> {
  const texts = Object.entries(values).flatMap(([name, value]) =>
    value === undefined ? [] : [[name, typeof value === 'string' ? value : JSON.stringify(value)]],
  )
  const sent = JSON.stringify(Object.fromEntries(texts))
  return page.evaluate(`(async (host, sent) => ${callOf(operation)})(activehost, ${sent}).catch(String)`)
}

function callOf(operation: string): string {
  if (findOperation(operation))
    return `(await host.getSysRemotDataAsync({ type: '${operation}', method: 'post' }, sent)).data`
  const url = `host.baseUrl() + '${frameworkHandler}?type=${operation}'`
  if (operation.endsWith('savevodocument')) return documentCall(url)
  const { plain } = operations.find(({ name }) => name === operation)?.declaration ?? {}
  return `(await host.$http({
    url: ${url},
    method: 'post',
    headers: { 'Content-Type': 'application/x-www-form-urlencoded', token: host.getToken() },
    body: host.formBody(${plain ? 'sent' : 'host.encodeObj(sent)'}),
    timeout: 10_000,
  })).data`
}

/** The plug-in for documents sends them on its own. */
const documentCall = (url: string) => `{
  const { text, ...place } = sent
  const body = new FormData()
  body.append('docfile', new File([text], 'bdoc.txt'))
  const address = ${url} + '&' + host.formBody(place)
  const answer = await fetch(address, { method: 'POST', body, headers: { token: host.getToken() } })
  return answer.json()
}`
