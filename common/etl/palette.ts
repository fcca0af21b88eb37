/*
 * Defines the node kinds offered for a data-processing process, in titled groups, and the settings
 * that a new node starts with. The groups are built once, when the module loads, but `entry` keeps
 * each settings factory uncalled until `meta` runs. That is why helpers such as `table` and `join`
 * are functions. An entry for a published process is made on demand from its id and name.
 */
import type { EtlMeta } from './process'

/** What can be dragged onto the canvas. */
export interface NodeEntry {
  text: string
  icon: string
  /** New records each time: nodes share nothing. The canvas adds `id` and `icon`. */
  meta(): Omit<EtlMeta, 'id'>
  width?: number
}

export interface NodeGroup {
  title: string
  entries: readonly NodeEntry[]
  /** What to say where there are none. */
  empty?: string | undefined
}

type Settings = Partial<EtlMeta>

const platformIcon = (name: string) => `icon iconfont qelu-common-${name}`

/**
 * The tuple holds the palette text and, where it differs, the new node's label: mail is offered as
 * 邮件发送组件 but labelled 邮件发送. With one text, both are the same.
 */
function entry(
  name: string,
  prop: EtlMeta['prop'],
  [text, label = text]: readonly [text: string, label?: string],
  icon: string,
  settings: () => Settings = () => ({}),
): NodeEntry {
  // Settings come last, so they win over the defaults before them. Calling `settings` outside
  // `meta` would make nodes of one kind share their `fields` array.
  return { text, icon, meta: () => ({ label, name, prop, desc: '', ...settings() }) }
}

/**
 * The cast is needed because `EtlMeta` doesn't declare `filesource`, `filepath` and `sheets`; it
 * also hides a misspelt key.
 */
const fileSource = (): Settings =>
  ({
    fields: [],
    filesource: '',
    filepath: '',
    alias: '',
    sourcetype: 'source',
    startrow: 1,
    startcol: 1,
    sheets: [{ sheetname: 'sheet1', row: '1', col: '1' }],
  }) as Settings

const table = (): Settings => ({ fields: [], where: '', alias: '', conncode: '', tablename: '' })

/**
 * With `guide` the lists describe the join, not `deflink`. The entry without a `tablename` holds a
 * place, and renaming in source-changes.ts leaves it alone.
 */
const join = (): Settings => ({
  fields: [],
  maintable: '',
  linklist: [{ tablename: '', linktype: 'left', linkfield: [{ leftfield: '', rightfield: '' }] }],
  linktype: 'guide',
  deflink: '',
})

const fields = (): Settings => ({ fields: [] })

/**
 * The names work as keys elsewhere: an input kind missing from `fieldowner` in sources.ts would be
 * passed over when later nodes look for their fields.
 */
const inputsAndOutputs: NodeGroup = {
  title: '输入输出组件',
  entries: [
    entry('webapiin', 'in', ['WebAPI输入'], platformIcon('jiesuan-xianxing'), () => ({
      ...table(),
      method: 'get',
      paramlist: [],
    })),
    entry('tablein', 'in', ['表/视图输入'], platformIcon('jiesuan-xianxing'), table),
    entry('tableout', 'out', ['表输出'], platformIcon('jiesuan'), fields),
    entry('dataout', 'out', ['结果集输出'], platformIcon('jiesuan'), fields),
    entry('sqlin', 'in', ['SQL输入'], platformIcon('kaifa-xianxing'), () => ({
      fields: [],
      sql: '',
      alias: '',
    })),
    entry('prod', 'in', ['存储过程输入'], platformIcon('ziyuan-xianxing'), () => ({
      fields: [],
      prodname: '',
      curname: '',
      alias: '',
      paramlist: [{ paraname: 'aaa', paravalue: '' }],
    })),
    entry('excelin', 'in', ['Excel输入'], platformIcon('biaodanzujian-biaoge1'), fileSource),
    entry('excelout', 'out', ['Excel输出'], platformIcon('biaodanzujian-biaoge1'), () => ({
      fields: [],
      sheetname: '',
    })),
    entry('csvin', 'in', ['CSV输入'], platformIcon('qingdan'), fileSource),
    entry('csvout', 'out', ['CSV输出'], platformIcon('qingdan'), () => ({ fields: [], sheetname: '' })),
  ],
}

/**
 * For link, sum, sort and union, the plain name works in the database and the one ending in 1 in
 * memory. unions.ts restricts the inputs of `union`, but not those of `union1`, to certain kinds
 * with an alias.
 */
const dataNodes: NodeGroup = {
  title: '数据组件',
  entries: [
    entry('link', 'comp', ['数据库表关联'], platformIcon('get'), join),
    entry('link1', 'comp', ['内存表关联'], 'el-icon-notebook-1', join),
    entry('filter', 'comp', ['内存过滤'], platformIcon('shaixuanguolv'), () => ({
      fields: [],
      filterlist: [],
      filtertype: 'guide',
      deffilter: '',
    })),
    entry('sum', 'comp', ['数据库聚合'], platformIcon('ziyuan-xianxing'), fields),
    entry('sum1', 'comp', ['内存聚合'], platformIcon('ziyuan-xianxing'), fields),
    entry('check', 'comp', ['校验'], platformIcon('hezuoguanxi-xianxing')),
    entry('sort', 'comp', ['数据库排序'], 'el-icon-sort', () => ({ sortfields: [] })),
    entry('sort1', 'comp', ['内存排序'], 'el-icon-sort', () => ({ sortfields: [] })),
    entry('union', 'comp', ['数据库表合并'], platformIcon('huowudui1'), () => ({
      fields: [],
      uniontype: 'union',
    })),
    entry('union1', 'comp', ['内存表合并'], platformIcon('huowudui1'), fields),
    entry('wash', 'comp', ['清洗'], platformIcon('moshubang'), () => ({ washitems: [] })),
    entry('dim', 'comp', ['脱敏'], platformIcon('zitiyulan')),
    entry('no', 'comp', ['序号'], platformIcon('shouye-xiangmushishi')),
  ],
}

const notice = (): Settings => ({ pertype: '1' })

export const notices: NodeGroup = {
  title: '消息组件',
  entries: [
    entry('mail', 'msg', ['邮件发送组件', '邮件发送'], platformIcon('xinfeng'), notice),
    entry(
      'wx',
      'msg',
      ['微信/钉钉消息组件', '微信/钉钉消息'],
      platformIcon('shenpitixing-xiaoxiliebiao'),
      notice,
    ),
    entry('sms', 'msg', ['短信消息组件', '短信消'], platformIcon('bianji1'), notice),
  ],
}

/**
 * The spread keeps `meta` working, since it closes over its arguments and uses no `this`.
 */
export const texts: NodeGroup = {
  title: '其他组件',
  entries: [{ ...entry('notify', 'desc', ['文本说明'], platformIcon('xinfeng')), width: 130 }],
}

/** The palette of data-processing processes. */
export const processPalette: readonly NodeGroup[] = [inputsAndOutputs, dataNodes, notices, texts]

/** What runs a published process in a task flow. */
export const taskEntry = ({ id, cproname }: { id: string; cproname: string }): NodeEntry =>
  entry('task', 'task', [cproname], 'el-icon-setting', () => ({ proid: id }))
