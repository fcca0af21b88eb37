import { parseCondition } from '@common/condition/parse'
import type { Host, Row } from '../host'

/**
 * What a page's address gives to the page: neither the user's token nor a sign-in code, which data sets would carry to
 * other servers, and a condition only where it is one.
 */
export function addressParameters(query: Row): Row {
  const isTaken = ([name, value]: [string, unknown]) =>
    name !== 'userinfo' &&
    !(name === 'code' && query.appid) &&
    !(name.endsWith('_where') && !isCondition(name, value))
  return Object.fromEntries(Object.entries(query).filter(isTaken))
}

function isCondition(name: string, value: unknown): boolean {
  try {
    parseCondition(String(value ?? ''), 200)
    return true
  } catch (error) {
    console.error(name, error)
    return false
  }
}

/** Adds the address's parameters to those of the opener. It has the last word, but takes no condition away. */
export function addAddress({ options, formpara }: Host): Row {
  const given = addressParameters(options.query)
  const own = Object.entries(given).filter(([key]) => !(key.endsWith('_where') && formpara[key]))
  Object.assign(formpara, Object.fromEntries(own))
  return given
}

/** Learns which page it is and what it is opened with. */
export function takeAddress(host: Host): void {
  const { name, query } = host.options
  const given = addAddress(host)
  host.formpara.urlquery = given
  host.formid = name || String(query.formid ?? '')
  if (!name && query.formid) host.urlquery = given
}
