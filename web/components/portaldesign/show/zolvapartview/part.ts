import type { ControlDescriptor } from '@common/design'
import { textOf } from '@/lib/format/text'
import { createHost, type Host, type HostFeature, type HostOptions, type Row } from '@/components/host'
import { hostDialogs } from '@/components/host/dialogs'
import { members } from '@/components/host/members'
import {
  lightLists,
  pageRefreshes,
  partParameters,
  portalCommon,
  portalDialogRules,
  portalDialogs,
  portalLoad,
  portalWalks,
  takeAddress,
  type PortalKind,
} from '@/components/host/portal'
import { pageMembers } from '../zolvaportalshow/page-members'

/** What parts have in common, wherever they stand. */
const common = {
  ...portalCommon({ unknownMacros: ['@@corpid', '@@depid'] }),
  members: members({
    designer: 'partdesign',
    directions: { before: 'left', after: 'right', anywhere: 'fade' },
  }),
}
const kind = {
  isPart: true,
  takesFilters: false,
  scripts: ['afterFormInit', 'afterListLoad'],
  entersDefaults: true,
} as const satisfies Partial<PortalKind>

const placed: PortalKind = {
  ...kind,
  refusal: '获取自定义部件错误:',
  emptyRows: 'data',
  asksUser: false,
  defaultOf: (_part, { cdefvalue }) => cdefvalue,
  refreshes: pageRefreshes,
  begin(part) {
    // One record, which loads and timers share.
    part.datapara = part.formpara
  },
}

export interface PlacedPart extends Pick<HostOptions, 'preload'>, Partial<Pick<HostOptions, 'isDisplayed'>> {
  /** The descriptor that places it. */
  config: ControlDescriptor
  /** The host around it. */
  form: Host
  /** On a designer's canvas, where nothing may get into the design or the record. */
  bdev?: boolean
}

/**
 * A portal part on a form or a page: a design with data sets of its own. Its controls have the host around it as theirs,
 * so they edit its record and open its dialogs; from the part they have their rows.
 */
export function createPart({ config, form, bdev, preload, isDisplayed = () => true }: PlacedPart) {
  const { query, path, go } = form.options
  return createHost({
    marks: { basepart: '1' },
    form,
    parent: form,
    name: textOf(config.formid),
    formpara: bdev ? { ...(config.params as Row | undefined) } : partParameters(form, config),
    query,
    path,
    go,
    preload,
    isDisplayed,
    common,
    features: [
      portalWalks,
      lightLists({ takesLists: true, takesLocks: true }),
      portalLoad(bdev ? { ...placed, entersDefaults: false } : placed),
      itself,
      ofForm,
      portalDialogs,
    ] as const,
  })
}

/** Scripts of a part say `this.part` as those of its controls do. */
const itself: HostFeature<{ part: Host }> = (part) => ({ part })

/** What a part leaves to the host around it. */
type OfForm = Pick<
  Host,
  | 'valueChanged'
  | 'showDialog'
  | 'closeDialog'
  | 'openDrawer'
  | 'overlays'
  | 'pending'
  | 'waitFor'
  | 'whenReady'
  | 'runWhenReady'
>

const ofForm: HostFeature<OfForm> = ({ form }) => ({
  valueChanged: (field, value) => form.valueChanged(field, value),
  showDialog: (options) => form.showDialog(options),
  closeDialog: (id) => form.closeDialog(id),
  openDrawer: (options) => form.openDrawer(options),
  overlays: form.overlays,
  pending: form.pending,
  waitFor: (late) => form.waitFor(late),
  whenReady: () => form.whenReady(),
  runWhenReady: (script) => form.runWhenReady(script),
})

const alone: PortalKind = {
  ...kind,
  emptyRows: 'remotedata',
  asksUser: true,
  defaultOf: () => undefined,
  begin: takeAddress,
}

const dialogRules = { ...portalDialogRules, formsOnly: true, staysPassive: true }

/** A part as a page of its own: host and part at once. Whoever makes it calls `leave` at its end. */
export function createPartPage(options: Partial<HostOptions>) {
  return createHost({
    marks: { basenode: '1', basepart: '1' },
    common: { ...common, dialogs: hostDialogs(dialogRules) },
    features: [
      portalWalks,
      lightLists({ takesLists: true }),
      portalDialogs,
      portalLoad(alone),
      itself,
      pageMembers,
    ] as const,
    ...options,
  })
}
