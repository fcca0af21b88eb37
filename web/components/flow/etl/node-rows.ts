/*
 * Builds the rows that the drawer shows for the open node. `nodeRows` puts the alias first, then
 * looks up the rows for the node's kind by `meta.name`, and adds notice rows for nodes whose
 * `prop` is "msg". The builders get the page because some rows read its connections or open its
 * dialogs. Kinds with the same settings share a builder, and a kind without an entry gets no rows
 * of its own.
 */
import { isBlank } from '@common/blank'
import { datePatterns } from '@common/etl/date-patterns'
import { isOn } from '@common/design'
import { followAliases } from '@common/etl/joins'
import type { EtlMeta } from '@common/etl/process'
import { is } from '@/components/designer/panel/conditions'
import {
  action,
  area,
  buttons,
  buttonsOf,
  heading,
  list,
  numeric,
  select,
  type ListEditor,
  type PanelRow,
} from '@/components/designer/panel/rows'
import { noticeRows } from '../notice/rows'
import type { EtlPage } from './page'

/**
 * Name and value pairs. The caller passes the row for the value, as a web API offers date patterns
 * there and a stored procedure takes plain text. `entry` makes a new object for each added pair,
 * so that two pairs never change together.
 */
const parameters = (name: string, value: PanelRow): ListEditor => ({
  fixed: true,
  inputs: [{ path: 'paraname', placeholder: name }, value],
  add: { text: '添加', entry: () => ({ paraname: '', paravalue: '' }) },
})

/** Opens the dialog of the node's fields. */
const fields = (label: string, page: EtlPage): PanelRow => ({
  editor: action(label, () => page.openFieldDialog()),
})

/**
 * Shared by the two kinds whose SQL may contain parameters: the condition of a table and a written
 * statement.
 */
const parameterNote = '参数写作 {参数名}，如 order_date >= {开始日期}'

/**
 * With `mayWrite`, connections marked `breadonly` are left out. Of a read-only A and a writable B,
 * a node that reads a table offers both, and one that writes offers B alone. The list is filtered
 * when the choices are asked for, not when the row is built.
 */
const connection = (page: EtlPage, mayWrite = false): PanelRow => ({
  label: '数据连接编号',
  path: 'conncode',
  placeholder: '请选择',
  editor: select(
    () =>
      page.connInfo
        .filter(({ breadonly }) => !(mayWrite && isOn(breadonly)))
        .map(({ cdscode, cdsname }) => [cdscode, cdsname]),
    { clearable: true },
  ),
})

/**
 * Some rows depend on what was chosen in others. "post" brings up the way of submitting; there
 * "json" asks for an object and "form" for a list of parameters. The path to the array is needed
 * only when the answer is an object.
 */
const webApi = (page: EtlPage): PanelRow[] => [
  { label: '*API地址', path: 'apiurl' },
  { label: '*请求方式', path: 'method', editor: buttons(['post', 'POST'], ['get', 'GET']) },
  {
    label: '*提交方式',
    path: 'posttype',
    editor: buttons(['form', 'Form提交'], ['json', 'JSON提交']),
    when: is('method', 'post'),
  },
  {
    label: '*Json参数对象',
    path: 'jsondata',
    note: '如 {code:"001",depcode:"002"}',
    editor: area(3),
    when: is('posttype', 'json'),
  },
  {
    label: '请求参数',
    path: 'paramlist',
    editor: list(
      parameters('参数名', {
        path: 'paravalue',
        editor: select(datePatterns, { free: true, clearable: true }),
        placeholder: '默认值',
      }),
    ),
    when: is('posttype', 'form'),
  },
  {
    label: '*返回值格式',
    path: 'apidatatype',
    editor: buttons(['array', 'JSON数组'], ['object', 'JSON对象']),
  },
  {
    label: '*数组JSON路径',
    path: 'jsonpath',
    note: '如 {student:{name:"张三",cores:[{subject:"语文",score:90}]}}\n获取cores数组可写为: student.cores',
    when: is('apidatatype', 'object'),
  },
  fields('字段列表', page),
]

/**
 * The rows for searching a file appear only if `sourcetype` is "source", which none of these rows
 * sets. The others are there for each Excel or CSV input.
 */
const fileSource = (page: EtlPage): PanelRow[] => [
  { label: '检索条件', editor: heading(), when: is('sourcetype', 'source') },
  { label: '分类编号', path: 'fclasscode', when: is('sourcetype', 'source') },
  { label: '文件名', path: 'fexcelname', when: is('sourcetype', 'source') },
  { label: '获取文件方式', path: 'freadtype', editor: buttons(['all', '全部'], ['unread', '只取未处理']) },
  { label: 'Excel读取配置', editor: heading() },
  { label: '起始行', path: 'startrow', note: '首行为字段名称', editor: numeric() },
  { label: '起始列', path: 'startcol', editor: numeric() },
  fields('字段列表', page),
]

const fileTarget = (page: EtlPage): PanelRow[] => [
  { label: '文件名', path: 'filename' },
  { label: 'sheet页标题', path: 'sheetname' },
  fields('字段设置', page),
]

/**
 * The second choice takes over a blank `uniontype` as its own value, so it shows as chosen while
 * nothing is stored. Once "union" has been picked, the same button stores "union all".
 */
const union = (page: EtlPage): PanelRow[] => [
  {
    label: '合并方式',
    path: 'uniontype',
    // Without a choice every row stays.
    editor: buttonsOf(({ uniontype }) => [
      ['union', '去重'],
      [isBlank(uniontype) ? uniontype : 'union all', '不去重'],
    ]),
  },
  fields('字段设置', page),
]

/**
 * The keys are the values of `meta.name`. A new kind of node needs an entry here to show more than
 * its alias.
 */
const settings: Partial<Record<string, (page: EtlPage) => readonly PanelRow[]>> = {
  webapiin: webApi,
  // Reading is enough here, so read-only connections are offered too.
  tablein: (page) => [
    connection(page),
    { label: '表/视图名称', path: 'tablename' },
    { label: '过滤条件', path: 'where', note: parameterNote, editor: area(3) },
    fields('字段集合', page),
  ],
  // Rows are written through this connection, so read-only ones are left out.
  tableout: (page) => [
    connection(page, true),
    { label: '表名', path: 'tablename' },
    {
      label: '添加方式',
      path: 'addtype',
      editor: buttons(['append', '追加'], ['cover', '覆盖'], ['normal', '更新插入'], ['update', '仅更新']),
    },
    fields('字段映射', page),
  ],
  sqlin: (page) => [
    connection(page),
    { label: 'SQL语句', path: 'sql', note: parameterNote, editor: area(3) },
    fields('字段列表', page),
  ],
  // A stored procedure is treated like a target: read-only connections are left out, although its
  // result is read as a list of fields.
  prod: (page) => [
    connection(page, true),
    { label: '存储过程名称', path: 'prodname' },
    { label: '结果集游标名称(Oracle)', path: 'curname' },
    {
      label: '参数信息',
      path: 'paramlist',
      editor: list(parameters('参数名称', { path: 'paravalue', placeholder: '参数值' })),
    },
    fields('字段列表', page),
  ],
  excelin: fileSource,
  csvin: fileSource,
  excelout: fileTarget,
  csvout: fileTarget,
  // From here on the settings are made in a dialog alone. The entries call the same
  // `openFieldDialog`, which finds the right dialog by the open node.
  dataout: (page) => [fields('字段设置', page)],
  filter: (page) => [fields('过滤设置', page)],
  union,
  union1: union,
  link: (page) => [fields('关联设置', page)],
  link1: (page) => [fields('关联设置', page)],
  sum: (page) => [fields('聚合设置', page)],
  sum1: (page) => [fields('聚合设置', page)],
  sort: (page) => [fields('排序设置', page)],
  sort1: (page) => [fields('排序设置', page)],
  // Wash rules have a dialog of their own, so this doesn't go through `openFieldDialog`.
  wash: (page) => [{ editor: action('清洗设置', () => page.setWash()) }],
}

/** What the drawer shows of each kind of node, below its id and description. */
export function nodeRows(meta: EtlMeta, page: EtlPage): PanelRow[] {
  // The alias comes first for every kind, even for one that `settings` doesn't know.
  return [
    {
      label: '*别名',
      path: 'alias',
      // Goes through all nodes, not just the open one, because a join elsewhere may refer to the
      // alias that was just changed.
      afterTyping: () => page.prodata.nodeList.forEach((node) => followAliases(page.prodata, node)),
    },
    ...(settings[meta.name]?.(page) ?? []),
    ...(meta.prop === 'msg' ? noticeRows('person', page) : []),
  ]
}
