import { findOperation, type HttpMethod, type Params } from './operations'

/** "framework" sends every operation through one handler, "core" gives each a path of its own. */
export type Edition = 'framework' | 'core'

export const frameworkHandler = 'sysplat/dataget/data.ashx'

/** Any client type but "framework" speaks the "core" form. */
export function editionOf(clientType: string): Edition {
  return clientType === 'framework' ? 'framework' : 'core'
}

export interface OperationAddress {
  /** Relative to the base address. */
  url: string
  /** The operation table's method; absent for an operation outside the table. */
  method?: HttpMethod
}

/** The address of an operation. Only the mail client passes a prefix ("mail/"), which counts in "core" alone. */
export function operationAddress(
  edition: Edition,
  name: string,
  params: Params = {},
  prefix = '',
): OperationAddress {
  const entry = findOperation(name)
  const path =
    edition === 'framework' ? frameworkHandler : (prefix ? prefix.replace(/\/?$/, '/') : 'plat/') + name
  return entry ? { url: path + entry.query(params), method: entry.method } : { url: path }
}

/**
 * The address of what lies outside the operation table: files, downloads, data sources, the relay. The query is
 * text such as "fname=…&title=…".
 */
export function fileAddress(edition: Edition, name: string, query = ''): string {
  if (edition === 'framework') return `${frameworkHandler}?type=${name}${query && '&' + query}`
  return `plat/${name}${query && '?' + query}`
}

/** Where a page signs itself on with a password or with the phone app's token. */
export function signOnAddress(edition: Edition): string {
  return edition === 'framework' ? fileAddress(edition, 'sysrun_applogin') : 'token/applogin'
}
