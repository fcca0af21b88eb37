import { isOn, type ControlDescriptor } from '@common/design'
import { drawnSources, gridsOf, shows } from './bodies'
import type { Host } from './host'

/** The lists that a control draws and that its host loads for no grid or card. */
export function unloadedLists(host: Host, control: ControlDescriptor): string[] {
  return drawnSources(control).filter(
    (list) =>
      host.bodyitems[list]?.type === 'datalist' &&
      !gridsOf(host, list).length &&
      !host.cardControls.some((card) => isOn(card.databind) && shows(card, list)),
  )
}
