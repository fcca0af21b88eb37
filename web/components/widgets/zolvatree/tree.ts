import { nextTick } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { say } from '@common/sentence'
import type { KitTreeHandle, KitTreeNode } from '@/kit/controls/tree'
import { uuid } from '@/lib/format/keys'
import { alertBox, loading, toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { scriptScope } from '@/lib/scripts/library'
import { getLang } from '@/lib/translation'
import type { Host, Row } from '@/components/host'
import { listName } from '@/components/host/record-names'
import { scriptsOn } from '@/components/host/scripts'
import { treeEvents } from './events'
import { loadRows } from './load-rows'
import { fieldsOf, lacksOf, type RowFields } from './fields'
import { hasText, isLeaf, valuesWithText } from './rows'

/** A node or what stands for one: its row. */
type NodeOrRow = Row | KitTreeNode
type NodeValue = string | number

/** A tree as its scripts know it: what they run as, and what they find by the tree's name. */
export interface TreeControl extends TreeScripts {
  readonly form: Host | null
  readonly config: ControlDescriptor
  /** The kit's tree, for whatever is not offered here. */
  readonly targetTree: KitTreeHandle | null
  readonly fields: RowFields

  filterText: string
  /** Another one makes the tree anew. */
  treekey: string
  /** The top level has not been asked for yet. */
  binit: boolean
  /** The next click of the switch closes all nodes. */
  expandAll: boolean
  /** The match shown last, all matches, and the place of the next one. */
  nodeid: unknown
  arrselnodeid: unknown[]
  curindex: number

  setCheckedKeys(keys: NodeValue[], leafOnly?: boolean): void
  setChecked(node: NodeValue | NodeOrRow, checked: boolean, deep?: boolean): void
  getCheckedNodes(): Row[]
  resetTree(): void
  remove(node: NodeValue | NodeOrRow): void
  append(row: Row, parent?: KitTreeNode): void
  getNode(value: NodeValue | NodeOrRow): KitTreeNode | null | undefined
  setCurrentNode(value: NodeValue): void
  loadNodeData(value: NodeValue, onLoaded?: (node: KitTreeNode) => void): void
  search(): Promise<void>

  filter(text: string): void
  accepts(text: string, row: Row): boolean
  toggleAll(): Promise<void>
  /** Gives a node its rows when it is opened for the first time. */
  load(node: KitTreeNode, deliver: (rows: Row[]) => void, stop: () => void): Promise<void>
  /** The rows of the top level are there. */
  topLoaded(): void
}

interface TreeScripts {
  nodeclick1?(row: Row, node: KitTreeNode): unknown
  btnclick1?(button: unknown, node: KitTreeNode, row: Row): unknown
  drangend?(dragged: KitTreeNode, target: KitTreeNode, position: string): unknown
  checkchange?(row: Row, checked: boolean): unknown
  /** Gets the row whose children have come and its tick, and nothing for the top level. */
  afterload1?(item?: Row, checked?: boolean): unknown
}

/** What the component tells its tree. */
export interface TreeSource {
  form: Host | null
  config: () => ControlDescriptor
  rows: () => Row[]
  widget: () => KitTreeHandle | null
}

export function createTree({ form, config, rows, widget }: TreeSource): TreeControl {
  const options = () => config().options ?? {}
  const members: TreeControl = {
    form,
    get config() {
      return config()
    },
    get targetTree() {
      return widget()
    },
    get fields() {
      return fieldsOf(config())
    },

    filterText: '',
    treekey: '123',
    binit: true,
    expandAll: true,
    nodeid: '',
    arrselnodeid: [],
    curindex: 0,

    setCheckedKeys: (keys, leafOnly) => widget()?.setCheckedKeys(keys, leafOnly),
    setChecked: (node, checked, deep) => widget()?.setChecked(node, checked, deep),
    getCheckedNodes: () => widget()?.getCheckedNodes() ?? [],
    resetTree() {
      tree.treekey = uuid()
    },
    remove(value) {
      const node = tree.getNode(value)
      if (node) widget()?.remove(node)
    },
    append(row, parent) {
      const target = parent ?? widget()?.store.root
      if (target) widget()?.append(row, target)
      if (parent?.childNodes.length === 1) parent.expand()
    },
    getNode: (value) => widget()?.getNode(value),
    setCurrentNode: (value) => widget()?.setCurrentKey(value),
    loadNodeData(value, onLoaded) {
      const node = tree.getNode(value)
      node?.expand(() => onLoaded?.(node))
    },

    async search() {
      if (!tree.arrselnodeid.length) {
        tree.arrselnodeid = valuesWithText(rows(), tree.fields, tree.filterText)
        tree.curindex = 0
      }
      const value = tree.arrselnodeid[tree.curindex]
      if (value === undefined) return
      tree.nodeid = value
      tree.curindex = (tree.curindex + 1) % tree.arrselnodeid.length
      const { blazy, expandall } = options()
      if (!blazy && !expandall) config().options = { ...options(), expandall: true }
      await nextTick()
      tree.setCurrentNode(value as NodeValue)
      await nextTick()
      document.getElementById(`txt_${String(value)}`)?.focus()
    },

    filter(text) {
      tree.arrselnodeid = []
      if (text && !tree.fields.labelname) void alertBox('label字段未设置')
      widget()?.filter(text)
    },
    accepts: (text, row) => !text || hasText(row, tree.fields.labelname, text),

    async toggleAll() {
      const mask = loading(`${getLang('努力加载中')}...`)
      try {
        // Large trees take a while: the user sees the mask before.
        await new Promise((resolve) => setTimeout(resolve))
        tree.expandAll = !tree.expandAll
        widget()?.store.root.eachNode((node) => (tree.expandAll ? node.expand() : node.collapse()))
        await nextTick()
      } catch (error) {
        console.error(error)
        toast.note(error === 'cancel' ? '取消操作' : '操作失败')
      } finally {
        mask.close()
      }
    },

    async load(node, deliver, stop) {
      if (!form || form.design) return stop()
      const isTop = node.level === 0
      // A form has loaded the top level already, except on phones.
      if (isTop && tree.binit && !form.ismobile) {
        tree.binit = false
        return deliver(rows())
      }
      const flag = options().levelflagname
      // The kit opens the first node whatever it is.
      if (!isTop && flag && isLeaf(node.data[String(flag)]))
        return deliver(node.childNodes.map(({ data }) => data))
      try {
        const parent: unknown = isTop ? undefined : node.data[tree.fields.valuename]
        const found = await loadRows(form, listName(String(options().datasource ?? '')), parent)
        if (!found) return stop()
        if (flag) for (const row of found) row[String(flag)] = isLeaf(row[String(flag)])
        deliver(found)
        await nextTick()
        void (isTop ? tree.afterload1?.() : tree.afterload1?.(node.data, node.checked))
      } catch (error) {
        // Closed and not loaded, the node can be opened again.
        stop()
        console.error(options().datasource, error)
        void alertBox(say`ajax调用错误:${failureText(error)}`)
      }
    },
    topLoaded() {
      if (rows().length) void tree.afterload1?.()
    },
  }
  const tree = scriptScope(members) as TreeControl
  return tree
}

/** Makes a tree known to its form. What its design lacks is told to the user; the tree is drawn nevertheless. */
export function setUpTree(tree: TreeControl): void {
  const { form, config } = tree
  const { name = '' } = config
  if (form) form.zolvatreerefs[name] = tree
  if (form?.design) return

  for (const lack of lacksOf(config)) void alertBox(lack)

  Object.assign(tree, scriptsOn(form, treeEvents, config, { owner: name, host: tree }))
}
