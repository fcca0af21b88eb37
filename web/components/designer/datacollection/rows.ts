/*
 * Builds the rows of the settings panel for one data set definition. The rows for code, loading
 * and type come first; the rest are wrapped in conditions on ctype, so the panel shows just those
 * that fit the chosen type. Editing ctype or creqtype runs a follow-up that may fill or replace
 * cparams. Buttons beside or below the fields open the search, a page of the platform or its help.
 */
import { h, type FunctionalComponent } from 'vue'
import type { DataSetType } from '@common/wire/data-set'
import { CodeField } from '@/components/widgets/zolvacode'
import { textOf } from '@/lib/format/text'
import { getLang, getPhrase } from '@/lib/translation'
import { blank, is, not, onlyWhen } from '../panel/conditions'
import {
  action,
  buttons,
  buttonsOf,
  codeArea,
  heading,
  onOff,
  own,
  readOnly,
  text,
  type Editor,
  type OwnProps,
  type PanelRow,
} from '../panel/rows'
import { completeType, takeRequestType } from './definition'
import { showCallHelp, showJson, showList, showModel } from './definition-pages'

/**
 * The types are offered in this order. Without isForForms five of the seven remain, because
 * datamodel and refer drop out.
 */
const types = [
  ['ajax', 'Ajax请求'],
  ['script', '脚本函数'],
  ['datamodel', '数据模型'],
  ['datalist', '数据列表'],
  ['refer', '参照'],
  ['userdef', '自定义查询'],
  ['datamaster', '主数据集'],
] as const

/**
 * Each note is translated by itself and the results are joined with line breaks, so one entry here
 * is one line of the hint.
 */
const scriptNotes = [
  '如为异步方法，通过 await 异步函数名 方式调用函数，同步方法则通过回调方式',
  '通过变量[_this]可以获取界面中的方法和绑定字段值;通过para获取函数参数对象',
  'AJAX请求：1、异步调用方式 let obj = _this.getRemotDataAsync(url,method,params);/*method:post或get*/ ',
  '通过return 数组或对象完成数据返回,如: return obj.items',
]

/**
 * Makes an editor that is tied to cscript, so the two rows that use it have no path. The height is
 * 100 for the script of a request and 300 for a function.
 */
function script(height: number): Editor {
  // Changes go through panel.edit rather than straight into the target, and an editor that gives
  // null or undefined stores an empty string.
  const field: FunctionalComponent<OwnProps> = ({ target, row, panel }) =>
    h(CodeField, {
      config: { lang: 'javascript', theme: 'vs-dark', height, title: row.label },
      modelValue: textOf(target.cscript),
      'onUpdate:modelValue': (script) => panel.edit(target, 'cscript', script ?? ''),
    })
  return own(field)
}

/**
 * Ties rows to one or more types. A path may stand in several groups: bsysauth has one row for
 * datamodel and another for datalist, each with its own label.
 */
const ofType = (types: readonly DataSetType[], ...rows: PanelRow[]) => onlyWhen(is('ctype', ...types), rows)
/**
 * Holds while creqtype is empty. With "3td" the method and both addresses go and the help on the
 * parameter structure appears, since cparams then describes the whole call.
 */
const isOwnRequest = blank('creqtype')

/** The settings of a data set; `search` opens the list from which its source is picked. */
export function dataSetRows(isForForms: boolean, search: () => void): PanelRow[] {
  // A row whose value can be picked through the search. The model code is read-only and can't be
  // typed here, while the codes of lists and references can.
  const source = (label: string, path: string, editor: Editor): PanelRow => ({
    label,
    path,
    editor,
    beside: { text: getPhrase('选择', label), icon: 'el-icon-search', run: search },
  })
  // Portals and big screens have no records.
  const offered = types.filter(([type]) => isForForms || !['datamodel', 'refer'].includes(type))

  // bsysauth is kept as the text '1' or '0'. The cauthtype row shows as long as it isn't '1', so
  // also before it has been set.
  return [
    { label: '数据集编号', path: 'cdscode' },
    { label: '禁止自动加载', path: 'bnotautoload', editor: onOff() },
    { label: '数据集类型', path: 'ctype', editor: buttonsOf(offered), afterEdit: completeType },
    ...ofType(
      ['ajax'],
      {
        label: '请求类型',
        path: 'creqtype',
        editor: buttons(['', '平台API'], ['3td', '第三方API']),
        afterEdit: takeRequestType,
      },
      { label: '请求方式', path: 'cmethod', editor: buttons('post', 'get', 'put'), when: isOwnRequest },
      {
        label: '请求地址(标准版)',
        path: 'cjsonurl',
        note: '如果从Json定义请求，直接填写定义编号，否则填写完整的请求地址 http://..',
        beside: { text: 'Json定义', run: showJson },
        when: isOwnRequest,
      },
      { label: '请求地址(Vessa版)', path: 'cjsonurl1', when: isOwnRequest },
      { editor: action('参数结构说明', showCallHelp), when: not(isOwnRequest) },
    ),
    ...ofType(['ajax', 'script'], {
      label: '请求参数',
      path: 'cparams',
      editor: codeArea(2),
      placeholder: `${getLang('如')} {para1:'',para2:''}`,
    }),
    ...ofType(['ajax'], {
      label: '返回对象',
      note: '当前结果集对象为obj,如:return obj.items',
      editor: script(100),
    }),
    ...ofType(['script'], {
      label: '函数定义',
      note: scriptNotes.map((note) => getLang(note)).join('\n'),
      editor: script(300),
    }),
    ...ofType(['datamodel'], source('数据模型编号', 'cvoucherno', readOnly()), {
      editor: action('查看模型定义', showModel),
    }),
    ...ofType(['datalist'], source('数据列表编号', 'clistcode', text()), {
      editor: action('查看列表定义', showList),
    }),
    ...ofType(['refer'], source('参照对象编号', 'crefertype', text())),
    ...ofType(['datamodel', 'datalist'], { label: '数据权限权限', editor: heading() }),
    ...ofType(
      ['datamodel'],
      { label: '数据模型控制', path: 'bsysauth', editor: onOff('1', '0') },
      {
        label: '控制方式',
        path: 'cauthtype',
        note: '只限制从本表单打开单据。列表、参照和使用同一模型的其他表单不受此限制，请分别设置',
        editor: buttons(['self', '制单人自己'], ['dep', '同部门'], ['corp', '同组织'], ['', '不限制']),
        when: not(is('bsysauth', '1')),
      },
    ),
    ...ofType(['datalist'], { label: '数据列表控制', path: 'bsysauth', editor: onOff('1', '0') }),
    ...ofType(['datamodel', 'datalist'], {
      label: '限定条件',
      path: 'clocksql',
      editor: codeArea(),
      placeholder: `如 ccity='{city}'，city 为参数名称`,
    }),
    ...ofType(
      ['userdef', 'datamaster'],
      { label: '数据连接编号', path: 'cconncode' },
      {
        label: '查询SQL',
        path: 'csql',
        note: "查询SQL,如果带参数，格式为{参数名}，如 select * from tb where cdep='{depcode}'，如果为存储过程，格式为: 存储过程名称 参数名1=值，参数名2=值，如果为Oracle数据库，则存储过程必须有名称为records的游标输出参数",
        editor: codeArea(),
      },
    ),
  ]
}
