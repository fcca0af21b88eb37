import { computed, reactive } from 'vue'
import {
  createDialogs,
  type DialogEntry,
  type DialogOptions,
  type DialogRules,
  type Dialogs,
} from '@/components/dialogs/dialogs'
import type { HostFeature } from '../host'

/** The dialogs of portal pages and of parts that stand alone. */
export const portalDialogRules: DialogRules = {
  asksAlways: false,
  wholeMeansFull: false,
  keepsReload: true,
  rebuildsOnInput: true,
  keepsHooks: true,
  keepsKind: true,
  opensElsewhere: () => false,
}

/** Other portal pages in dialogs. They are kept apart from those of forms, which may have the same ids. */
export interface PortalDialogs {
  /** What draws them. */
  portalDialogs: Dialogs
  readonly dialogportalitems: DialogEntry[]
  readonly currentPortalDialog: DialogEntry | undefined
  showPortalDialog(options: DialogOptions): void
}

export const portalDialogs: HostFeature<PortalDialogs> = (host) => {
  const dialogs = reactive({}) as Dialogs
  const rules = { ...portalDialogRules, formsOnly: true, staysPassive: true }
  Object.assign(dialogs, createDialogs(dialogs, rules, host.overlays))
  return {
    portalDialogs: dialogs,
    dialogportalitems: computed(() => dialogs.dialogitems),
    currentPortalDialog: computed(() => dialogs.currentDialog),
    showPortalDialog: (options) => dialogs.showDialog({ ...options, type: 'portal' }),
  }
}
