/*
 * Builds the object behind a flow map that is looked at. `load` asks the server what it found at
 * the nodes and then fetches the stored map; `loadFlowData` merges the two into each node's
 * `meta`, and `setLinkScript` compiles the nodes' scripts into members of the viewer. Colours,
 * descriptions and link looks read the merged `meta`, so they need `loadFlowData` to have run.
 * `openLink` prefers a compiled script, and otherwise opens the form in the host's dialog or in a
 * window.
 */
import { addressPart } from '@common/address-part'
import { isOn } from '@common/design'
import type { FlowMap, MapLink, MapMeta, MapNode, NodeRecords } from '@common/flow/map'
import { safeUrl } from '@common/safe-url'
import { say } from '@common/sentence'
import { alertBox } from '@/lib/messages'
import { accepted, callOperation, resultRows } from '@/lib/request/operation'
import { compileScript } from '@/lib/scripts/compile'
import { library, scriptScope } from '@/lib/scripts/library'
import { getLang } from '@/lib/translation'
import type { Host } from '@/components/host'
import type { LinkLook } from '../kit/canvas'
import { flowOfText, storedFlow } from '../kit/stored-flow'
import { fadedColour, defaultColour } from './colours'

/** The record from which a map is seen. */
export interface MapPara {
  flowcode: string
  voucherno: string
  formid: string
  key: string
}

/** A node with what the server found there. */
export type ShownMeta = MapMeta & Omit<NodeRecords, 'nodeid'>
type ShownNode = MapNode & { meta: ShownMeta }

/** The object behind a map that is looked at. Link scripts run as it, and find its members by these names. */
export interface MapViewer {
  /** The host around it; there is none where the map is a page of its own. */
  form: Host | null
  flowcode: string
  paradata: Omit<MapPara, 'flowcode'>
  nodedatas: NodeRecords[]
  curnodeid: string
  flowdata: FlowMap | undefined
  /** A dialog that only scripts open: the form `dname` with the parameters `dpara`. */
  dvisible: boolean
  dname: string
  dpara: Record<string, unknown>
  dtitle: string
  dkey: string
  /** Filled by `getLoginInfo`. */
  loginInfo: object
  load(): Promise<void>
  loadFlowData(): Promise<void>
  setLinkScript(): void
  getColor(meta: ShownMeta): string
  getNodeDes(meta: ShownMeta): string
  linkDesc(link: MapLink): string
  linkStyle(link: MapLink, start: MapNode, end: MapNode): LinkLook
  /** Opens one of a node's records. */
  openLink(meta: ShownMeta, key: string): void
  [linkScript: `link_${string}`]: unknown
}

/**
 * Both `setLinkScript` and `openLink` take the member's name from here, so a script is found again
 * under the name it was stored by. An id `a-1` gives `link_a1`.
 */
const scriptName = ({ id }: MapMeta) => `link_${String(id).replaceAll('-', '')}` as const

export function createMapViewer({ flowcode, ...paradata }: MapPara, form: Host | null): MapViewer {
  const members: MapViewer = {
    form,
    flowcode,
    paradata,
    nodedatas: [],
    curnodeid: '',
    flowdata: undefined,
    dvisible: false,
    dname: '',
    dpara: {},
    dtitle: '',
    dkey: '123',
    loginInfo: {},

    // The records must be in `nodedatas` before `loadFlowData` starts, since that merges them into
    // the nodes.
    async load() {
      const { voucherno: vo, formid, key } = paradata
      const reply = await callOperation('sysrun_computeflowmap', { flowcode, vo, formid, key })
      viewer.nodedatas = resultRows(reply)
      viewer.curnodeid = reply.result1?.curnodeid ?? ''
      // The company's own functions are there before a script can ask for them.
      await Promise.all([viewer.loadFlowData(), library.setPublicFun()])
    },

    // Without a stored text, or with a blank one, it stops early and `flowdata` stays as it was.
    async loadFlowData() {
      const reply = await callOperation('sysrun_getflowmap', { flowcode, bshow: '1' })
      const text = storedFlow(accepted(reply))
      if (!text?.trim()) return
      const map = flowOfText(text) as FlowMap
      const found = new Map(viewer.nodedatas.map((entry) => [entry.nodeid, entry]))
      for (const { meta } of map.nodeList) {
        // A node for which the server sent nothing gets empty lists, so `getColor` and `linkStyle`
        // can read them without a check.
        const { keys = [], viewdata = [], linknode = [] } = found.get(meta.id) ?? {}
        Object.assign(meta, { keys, viewdata, linknode })
      }
      // Set before the scripts are compiled, because `setLinkScript` takes the nodes from
      // `flowdata`.
      viewer.flowdata = map
      viewer.setLinkScript()
    },

    setLinkScript() {
      for (const { meta } of viewer.flowdata?.nodeList ?? []) {
        const { linkscript, title = '' } = meta
        // A script counts only where the node's `defscript` is on and there is some text.
        if (!isOn(meta.data?.defscript) || !linkscript) continue
        const logs = getLang(say`自定义联查脚本(${title})代码错误:`)
        const script = compileScript({
          owner: title,
          name: scriptName(meta),
          params: ['voucherno', 'formid', 'keyid'],
          body: linkscript,
          async: true,
          host: viewer,
          logs,
          onCompileError: ({ message }) => void alertBox(logs + message),
        })
        // Where compiling gives nothing, no member is set here.
        if (script) viewer[scriptName(meta)] = script
      }
    },

    // A node without records keeps its hue but is drawn faded.
    getColor: ({ titlecolor, keys }) => {
      const colour = titlecolor || defaultColour
      return keys.length ? colour : fadedColour(colour)
    },

    getNodeDes: ({ keys }) => getLang(say`单据数：${keys.length}`),

    linkDesc: ({ meta }) => meta?.title ?? '',

    // A link stands out only if both ends have records and one end names the other in a `linknode`
    // entry with `blink`. If A has one key, B has two and A's entry names B, the link is green,
    // whichever way it points; if B has no keys, it is dotted.
    linkStyle(_link, start, end) {
      const isTied = [start, end].every((node) => (node as ShownNode).meta.keys.length)
      const blinks = (one: MapNode, other: MapNode) =>
        (one as ShownNode).meta.linknode.some(({ linknodeid, blink }) => blink && linknodeid === other.id)
      return isTied && (blinks(start, end) || blinks(end, start))
        ? { colour: 'green', hover: '#FF00FF', marked: true }
        : { dotted: true }
    },

    openLink(meta, key) {
      const { voucherno = '', formid = '', opentype = '' } = meta.data ?? {}
      const script = viewer[scriptName(meta)]
      // The values follow the order of `params` in `setLinkScript`. A script replaces the usual
      // opening altogether, and its result is dropped.
      if (typeof script === 'function') return void script(voucherno, formid, key)

      const extra = (meta.urlpara ?? '').trim()
      const type = opentype.trim()
      // The dialog belongs to the host, so without one an empty type and `modal` go on to the
      // window below. Types other than these and `win` open nothing.
      if ((type === '' || type === 'modal') && form) {
        form.showDialog({
          id: 'flow_form',
          name: formid,
          type: 'form',
          title: meta.title ?? '',
          fullscreen: true,
          reload: true,
          width: '60%',
          height: '500px',
          src: '',
          formpara: { key, fromflow: true, ...namedParts(extra) },
          beforeClose: () => true,
        })
      } else if (['', 'modal', 'win'].includes(type)) {
        // `a=1` becomes `&a=1`, while `&a=1` and an empty text stay as they are.
        const more = extra && !extra.startsWith('&') ? `&${extra}` : extra
        const address = `#/show?formid=${addressPart(formid)}&key=${addressPart(key)}&fromflow=1${more}`
        window.open(safeUrl(address), '_blank', 'noopener')
      }
    },
  }
  // The methods speak to `viewer` rather than `members`, so they and the scripts work on the same
  // wrapped object. They may name it before this line because they run only after it.
  const viewer = scriptScope(members) as MapViewer
  return viewer
}

/** Parts that aren't a name and a value are left out. */
function namedParts(text: string): Record<string, string> {
  // `a=1&b&c=2=3` gives only `a`, since `b` splits into one piece and `c=2=3` into three. An empty
  // text gives an empty object, and of two equal names the last wins.
  const pairs = text.split('&').map((part) => part.trim().split('='))
  return Object.fromEntries(pairs.filter(({ length }) => length === 2))
}
