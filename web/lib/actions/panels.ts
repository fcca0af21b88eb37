import { say } from '@common/sentence'
import { toast } from '../messages'
import type { PanelHost } from './host'

/** Opens or closes the drawer of a container. */
export function showPanel(host: PanelHost, name: string, visible: unknown): void {
  if (host.findControl(name)) host.drawvisibles['v_' + name] = visible
  else toast.warning(say`容器[${name}]不存在`)
}

/** The countdown of that name, while it is shown. */
export function getTimer(host: PanelHost, name: string): unknown {
  return host.timerrefs[name]
}
