import { markRaw, reactive } from 'vue'
import { loadUserDefDataAnsyc } from '../actions/data-sets'
import type { DataHost, PanelHost } from '../actions/host'
import { getTimer, showPanel } from '../actions/panels'
import { pop, type Popup } from '../messages'
import { getLoginInfo, type LoginScreen } from '../session'
import { statusControl, type StatusControl } from '../status-control'
import * as operations from './operations'
import { publicFunctions } from './public-functions'

/** Scripts call the library on a host, or on an item that knows its host as `form`. */
type On<Host> = Host | { form: Host }

function hostOf<Host extends object>(screen: On<Host>): Host {
  const { form } = screen as { form?: Host & { basenode?: unknown } }
  return form?.basenode ? form : (screen as Host)
}

/**
 * The one object whose operations user scripts find on `this`: the prototype of every host, item and frame that runs
 * scripts. The client's own code imports the modules behind it instead.
 */
export const library = {
  ...operations,

  /** Kept raw: a reactive host would unwrap the router's state inside it. */
  get $statusctl(): StatusControl {
    return markRaw(statusControl())
  },
  /** The phone app asks every page whether it is still there, and reads no answer. */
  appCheckOnline(): void {},
  setPublicFun: (): Promise<void> => addPublicFunctions(),

  getLoginInfo(this: On<LoginScreen>) {
    return getLoginInfo(hostOf(this))
  },
  getTimer(this: On<PanelHost>, name: string) {
    return getTimer(hostOf(this), name)
  },
  loadUserDefDataAnsyc(this: On<DataHost>, code: string, params?: unknown) {
    return loadUserDefDataAnsyc(hostOf(this), code, params)
  },
  /** For items: a host's own `pop` is the record of its window. */
  pop(this: On<{ pop: Popup }>, options: Partial<Popup> | undefined, html: string) {
    pop(hostOf(this), options, html)
  },
  showPanel(this: On<PanelHost>, name: string, visible: unknown) {
    showPanel(hostOf(this), name, visible)
  },
}

export type Library = typeof library

/** What scripts and templates of designs run as: a reactive object with the library behind its members. */
export function scriptScope(members: object): object {
  return reactive(Object.create(library, Object.getOwnPropertyDescriptors(members)) as object)
}

const addPublicFunctions = publicFunctions(library)
