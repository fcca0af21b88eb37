import { isOn, type ControlDescriptor } from '@common/design'
import { gridsOf, shows } from './bodies'
import type { Host } from './host'
import { waitingLists } from './load/data-sets'

/** The lists that a control draws and that its host loads for no grid or card. */
export function unloadedLists(
  host: Host,
  { datasource, resdatasource, options }: ControlDescriptor,
): string[] {
  const codes = [datasource, resdatasource, options?.datasource].filter((code) => typeof code === 'string')
  return [...new Set(codes.map((code) => code.toLowerCase()))].filter(
    (list) =>
      host.bodyitems[list]?.type === 'datalist' &&
      !gridsOf(host, list).length &&
      !host.cardControls.some((card) => isOn(card.databind) && shows(card, list)) &&
      ![...waitingLists(host)].some((name) => name.toLowerCase() === list),
  )
}
