import { isBlank } from '@common/blank'
import { parseCondition } from '@common/condition/parse'
import type { ControlDescriptor } from '@common/design'
import type { Host, Row } from '../host'
import { factsOf } from '../parameter-facts'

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

/** The address counts only for the page that it names, and not for one in a dialog. */
export const addressOf = ({ options: { name, query } }: Host): Row => (name ? {} : addressParameters(query))

/** Adds the address's parameters to others. It has the last word, but takes no condition away. */
function addAddress(parameters: Row, given: Row): void {
  const own = Object.entries(given).filter(([key]) => !(key.endsWith('_where') && parameters[key]))
  Object.assign(parameters, Object.fromEntries(own))
}

/**
 * What a part on a page is opened with: it stands in the part's descriptor. The address goes before the design, and what
 * scripts give later before both.
 */
export function partParameters(host: Host, part: ControlDescriptor, given: Row = {}): Row {
  part.params ??= {}
  const parameters = part.params as Row
  const facts = factsOf(parameters)
  if (!facts.ofPart) {
    facts.ofPart = { address: addressOf(host), byScript: new Set() }
    addAddress(parameters, facts.ofPart.address)
  }
  for (const name of Object.keys(given)) facts.ofPart.byScript.add(name)
  return Object.assign(parameters, given)
}

/** Whether a part was given a parameter itself, by its design or a script. What it has of the address is the page's. */
export function isGivenToPart({ datapara }: Host, name: string): boolean {
  const { address = {}, byScript } = factsOf(datapara).ofPart ?? {}
  return !!byScript?.has(name) || (!isBlank(datapara[name]) && datapara[name] !== address[name])
}

/** Learns which page it is and what it is opened with. */
export function takeAddress(host: Host): void {
  const { name, query } = host.options
  const given = addressOf(host)
  addAddress(host.formpara, given)
  host.formpara.urlquery = given
  host.formid = name || String(query.formid ?? '')
  if (!name && query.formid) host.urlquery = given
}
