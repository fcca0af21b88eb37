/*
 * Describes maps of business records to the shared flow designer: which settings a node and a link
 * have, and what keeps them from being saved. Picking a model starts a chain: the node takes its
 * title, the fields are loaded, and a form that doesn't suit the model is dropped. The loaded
 * fields then serve as choices for the conditions of links and as the measure by which these are
 * checked. Answers can arrive after further edits, so the code compares the present state with the
 * earlier one before it writes.
 */
import { h, type FunctionalComponent } from 'vue'
import {
  constantOf,
  usualTemplate,
  type FieldPair,
  type MapLink,
  type MapMeta,
  type MapNodeData,
} from '@common/flow/map'
import { textOf } from '@/lib/format/text'
import { callOperation, resultRows } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import { on } from '@/components/designer/panel/conditions'
import type { Panel } from '@/components/designer/panel/panel'
import {
  action,
  area,
  buttons,
  colour,
  list,
  number,
  onOff,
  own,
  select,
  type OwnProps,
  type PanelRow,
  type Target,
} from '@/components/designer/panel/rows'
import { rgbText } from './colours'
import { fieldChoices, loadFields, takeModel, type FieldKeeper } from './fields'
import FormField from './FormField.vue'
import type { FlowKind } from './kind'
import MacroList from './MacroList.vue'
import MapTrial from './MapTrial.vue'
import ModelField from './ModelField.vue'

const metaOf = (target: Target) => target as unknown as MapMeta
/**
 * Creates missing `data` on the meta itself, so that fields loaded into the result are kept with
 * the node.
 */
const keeperOf = (target: Target) => (metaOf(target).data ??= {}) as FieldKeeper

const modelField: FunctionalComponent<OwnProps> = (props) =>
  h(ModelField, {
    ...props,
    // Everything known at once is set before the first wait, and the fields follow when they
    // arrive. `isOther` and `isUsual` must be worked out first, as they compare with the model and
    // fields that `takeModel` replaces.
    async onPick({ ccode, ctitle }) {
      const meta = metaOf(props.target)
      const data = (meta.data ??= {})
      const isOther = data.voucherno !== ccode
      // An empty template, or one equal to what the present fields would generate, was not written
      // by hand and may be replaced.
      const isUsual = !meta.viewtmp || meta.viewtmp === usualTemplate(data.fields)
      meta.title = ctitle
      if (isUsual) meta.viewtmp = usualTemplate()
      data.opentype ||= 'modal'
      props.panel.touch()
      // Not awaited yet: `takeModel` has already set the new model when it returns its promise,
      // and `dropFormerForm` on the next line reads it from `data`. Both queries then run side by
      // side.
      const fields = takeModel(data, ccode)
      if (isOther && data.formid) void dropFormerForm(data, props.panel)
      // False when loading failed or a newer request overtook this one. Then there is nothing to
      // add to the template.
      if (!(await fields)) return
      // Compared again, since the user may have edited the template during the wait.
      if (isUsual && meta.viewtmp === usualTemplate()) meta.viewtmp = usualTemplate(data.fields)
      props.panel.touch(true)
    },
  })

/** A form may have both models; one that lacks the new one would open its records empty. */
async function dropFormerForm(data: MapNodeData, panel: Panel): Promise<void> {
  // Model and form are remembered as they were when asked, to be compared after the answer.
  const { voucherno: vo = '', formid } = data
  try {
    const forms = resultRows(await callOperation('sysrun_getformbymodel', { vo }))
    // If the user has picked another model or form meanwhile, this answer no longer applies.
    // Otherwise the form goes only when the list for the model lacks it; a failed query leaves it
    // in place.
    const isSame = data.voucherno === vo && data.formid === formid
    if (!isSame || forms.some((form) => form.formid === formid)) return
    data.formid = ''
    panel.touch(true)
  } catch (error) {
    tellFailure(error)
  }
}

function openScript(target: Target, panel: Panel): void {
  panel.openCode({
    title: '联查脚本,参数 voucherno,formid,keyid',
    language: 'javascript',
    text: metaOf(target).linkscript ?? '',
    help: true,
    keep: (script) => panel.edit(target, 'linkscript', script),
  })
}

/**
 * One list serves all nodes, because its functions get the node as `target` and hold nothing of
 * their own.
 */
const nodeRows: PanelRow[] = [
  { label: '单据名称', path: 'title' },
  { label: '数据模型', path: 'data.voucherno', editor: own(modelField) },
  {
    label: '字段集合',
    // To look fields up: choosing one stores nothing.
    editor: select((target) => fieldChoices(metaOf(target).data?.fields)),
    placeholder: '查看字段',
    beside: {
      text: '刷新集合',
      async run(target, panel) {
        // Only fields that have arrived count as a change; a failed or overtaken request leaves
        // the page as it was.
        if (await loadFields(keeperOf(target))) panel.touch(true)
      },
    },
  },
  {
    label: '单据窗体ID(联查单据)',
    path: 'data.formid',
    editor: own(FormField),
    note: 'formpara会默认传入fromflow=true参数，标识从流程图打开的单据',
  },
  {
    label: '联查窗口打开方式',
    path: 'data.opentype',
    editor: buttons(['modal', '模态窗口'], ['win', '新窗口']),
  },
  {
    label: '自定义地址参数',
    path: 'urlpara',
    note: '联查窗口打开时额外传递的地址参数，如 blink=1&mypara=a，平台默认参数 fromflow=1',
  },
  { label: '自定义联查', path: 'data.defscript', editor: onOff() },
  { editor: action('定义联查脚本', openScript, 'linkscript'), when: on('data.defscript') },
  {
    label: '标题背景色',
    path: 'titlecolor',
    editor: colour(),
    // "#ff0000" becomes "rgb(255,0,0)", the form the viewer needs to fade a colour. Text that is
    // no such hex code comes back unchanged, and then nothing is edited.
    afterEdit(target, panel) {
      const { titlecolor = '' } = metaOf(target)
      const rgb = rgbText(titlecolor)
      if (rgb !== titlecolor) panel.edit(target, 'titlecolor', rgb)
    },
  },
  { label: '显示模板(表头字段用{字段名}表示)', path: 'viewtmp', editor: area(3) },
  { label: '详情浮动窗口宽度', path: 'popwidth', editor: number({ min: 0 }), placeholder: '默认200' },
  { label: '权限控制', path: 'data.bauth', editor: onOff() },
  {
    label: '对应菜单编号',
    path: 'data.menucode',
    note: '按照菜单权限控制能否查看数据,可为空',
    when: on('data.bauth'),
  },
  {
    label: '权限控制SQL',
    path: 'data.authsql',
    editor: area(3),
    note: 'pb_operator表中的查询条件',
    when: on('data.bauth'),
  },
  { editor: own(MacroList), when: on('data.bauth') },
]

const side = (path: 'from' | 'to', meta: MapMeta | undefined): PanelRow => {
  // A function, so that fields loaded after the row was made are offered too.
  const choices = () => fieldChoices(meta?.data?.fields)
  return {
    path,
    editor: select(choices, { free: true }),
    placeholder: meta?.title ?? '',
    /** A few letters of a field are typed to find it. Only what is in quotes means itself. */
    afterEdit(pair, panel) {
      const typed = textOf(pair[path]).trim()
      if (!typed || typed.startsWith("'") || choices().some(([name]) => name === typed)) return
      // Searches the labels, which hold tab, title and name: "编号" finds "单据-编号(ccode)" and is
      // replaced by `ccode`. When two labels match, the text stays as typed.
      const [found, another] = choices().filter(([, label]) => label.includes(typed))
      if (found && !another) panel.edit(pair, path, found[0])
    },
  }
}

/** A title that was typed is no field. Names that aren't listed may be some, such as `keyid`. */
function mayBeField(text = '', meta: MapMeta | undefined): boolean {
  const name = text.trim()
  const isListed = () => meta?.data?.fields?.some(({ cfieldname }) => cfieldname === name) === true
  // Empty text passes as well, so `linkFault` has to ask for itself whether a side is filled in.
  return /^\w*$/.test(name) || constantOf(name) !== undefined || isListed()
}

const isReadable = ({ from, to }: FieldPair, start?: MapMeta, end?: MapMeta) =>
  mayBeField(from, start) && mayBeField(to, end)

/** Blanks look like a condition on the canvas, but are none. */
function linkFault({ meta }: Pick<MapLink, 'meta'>, start?: MapMeta, end?: MapMeta): string | undefined {
  const { condition = [] } = meta ?? {}
  if (!condition.length) return '未指定关联条件'
  // A side emptied because its node got another model counts as incomplete, so such a link has to
  // be set again before the map can be saved.
  const isComplete = condition.every((pair) => pair.from?.trim() && pair.to && isReadable(pair, start, end))
  return isComplete ? undefined : '关联条件设置不完整'
}

/** How the records of several models belong together. */
export const mapKind: FlowKind<MapMeta> = {
  name: '业务流程图设计',
  read: 'sysrun_getflowmap',
  write: 'sysrun_saveflowmap',
  drawerWidth: 520,
  nodes: [{ label: '业务节点', meta: () => ({ prop: 'bill', name: '模型', desc: '', data: {} }) }],
  heading: ({ title = '' }) => title,
  // Undefined until a model is picked, so the first pick takes no names out of the links.
  modelOf: ({ data }) => data?.voucherno,
  detail: ({ data, name = '' }) => data?.voucherno || name,
  nodeRows: () => nodeRows,
  // Made for each pair of ends, because both inputs offer the fields of their own node.
  linkRows: (start, end) => [
    { label: '线条描述', path: 'title' },
    {
      label: '关联条件',
      path: 'condition',
      note: "固定值使用单引号，如 '001'",
      editor: list({
        inputs: [side('from', start), { editor: { kind: 'info', text: () => '=' } }, side('to', end)],
        add: { text: '添加新列', entry: () => ({ from: '', to: '' }) },
      }),
    },
  ],
  // Stops nodes without a model, and those whose fields could not be loaded after a change of
  // model.
  nodeFault: ({ data }) => (data?.fields?.length ? undefined : '字段集合为空'),
  linkFault,
  isReadable,
  trial: MapTrial,
}
