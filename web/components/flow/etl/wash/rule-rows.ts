/*
 * Describes the form of each wash rule as rows for a panel, where a row ties a label and an editor
 * to a path in the rule that is being edited. Rows that need nothing from the page are shared
 * constants; the others are built in ruleRows, which closes over the page. Choices that depend on
 * the page are handed over as functions, so they are not fixed when the rows are built. Lists of
 * fields change through page.addDelFields, and the warning about lost names comes from
 * page.overwritten.
 */
import { datePatterns } from '@common/etl/date-patterns'
import type { FieldRecord, WashField } from '@common/etl/process'
import { say } from '@common/sentence'
import { is, not } from '@/components/designer/panel/conditions'
import type { Panel } from '@/components/designer/panel/panel'
import {
  buttons,
  buttonsOf,
  list,
  number,
  onOff,
  select,
  type Choice,
  type ListEditor,
  type PanelRow,
  type Target,
} from '@/components/designer/panel/rows'
import { getLang } from '@/lib/translation'
import type { EtlPage } from '../page'

/**
 * The value comes first, then the text: a field "city" titled "Town" gives ['city', 'Town city'],
 * and one without a title shows its name alone. No fields give no choices.
 */
const named = (fields: readonly FieldRecord[] = []): Choice[] =>
  fields.map(({ fieldname, fieldtitle }) => [
    fieldname,
    fieldtitle ? `${fieldtitle} ${fieldname}` : fieldname,
  ])

const oneLetter: PanelRow['editor'] = { kind: 'text', maxLength: 1 }
const note: PanelRow = { label: '说明', path: 'desc', editor: { kind: 'text', lines: 2, maxLength: 80 } }

/**
 * The empty value stands first for no pattern, and 'MM' gets a label of its own in place of the
 * one in datePatterns.
 */
const patterns: Choice[] = [
  ['', '无'],
  ...datePatterns.map(([pattern, label]): Choice => [pattern, pattern === 'MM' ? '月' : label]),
]

/**
 * Here the name leads, as in "city[Town]", unlike in the choices made by named.
 */
const entryName = (entry: Target) => {
  const { fieldname, fieldtitle } = entry as Target & WashField
  return fieldtitle ? `${fieldname}[${fieldtitle}]` : fieldname
}

/**
 * A column without a number counts as 0 and so stands before one with 10; equal numbers keep their
 * order, since sort is stable.
 */
const bySortno = (one: Target, other: Target) => Number(one.sortno ?? 0) - Number(other.sortno ?? 0)

/** Lists of new columns, or of those that are joined, stand in the order of their numbers. */
const columns = (label: string, ...inputs: PanelRow[]): PanelRow => ({
  label,
  path: 'newcols',
  editor: list({
    fixed: true,
    head: {},
    inputs: [
      {
        label: '顺序号',
        path: 'sortno',
        placeholder: '顺序号',
        editor: number({ min: 0, plain: true }),
        // Sorts the rule's own list in place, so the columns stay the same objects and only change
        // their order.
        afterTyping: (_column, { config }) => (config.newcols as Target[]).sort(bySortno),
      },
      ...inputs,
    ],
    add: {
      text: '添加',
      // Counted from the length of the list: after two columns the next one gets 30. The steps of
      // ten leave numbers free, such as 15 for a column between 10 and 20.
      entry: ({ length }) => ({ sortno: 10 * (length + 1), fieldname: '', fieldtitle: '' }),
    },
  }),
})

const newColumns = columns(
  '拆分生成如下列:',
  { label: '字段名', path: 'fieldname', placeholder: '字段名' },
  { label: '字段标题', path: 'fieldtitle', placeholder: '字段标题' },
)

/** What the form of each rule asks for, by the rule's name. */
export function ruleRows(page: EtlPage): Record<string, readonly PanelRow[]> {
  // These are the fields as they leave the node, including columns that rules of the open dialog
  // make, whereas the row below offers the draft's fieldsori.
  const leaving = () => named(page.washfields)
  const field: PanelRow = {
    label: '*字段名',
    path: 'fieldname',
    placeholder: '请选择',
    editor: select(() => named(page.draft.settings.fieldsori)),
  }

  // Works on page.washitemdata and not on the rule it is handed. addDelFields moves the chosen
  // field into cols and empties the choice, and leaves out a field that is already listed; the
  // panel is touched only after that.
  const addField = (_rule: Target, panel: Panel) => {
    page.addDelFields()
    panel.touch()
  }
  /** Any number of fields, each picked above the list. */
  const fields = (label = '字段列表:', more: Partial<ListEditor> = {}): PanelRow[] => [
    { ...field, beside: { text: '添加', run: addField } },
    {
      label,
      path: 'cols',
      editor: list({
        fixed: true,
        ...more,
        inputs: [{ editor: { kind: 'info', text: entryName } }, ...(more.inputs ?? [])],
      }),
    },
  ]

  /** Names of new fields that others have. */
  const lost: PanelRow = {
    editor: { kind: 'info', text: () => getLang(say`覆盖已有的字段：${page.overwritten()}`) },
    // Asked anew each time, as names typed into the form can change the answer. Only rules that
    // stand before this one are counted with it, so the row is there just while at least one name
    // is taken over.
    when: () => page.overwritten().length > 0,
  }

  // The keys have to match the rule names of the catalogue exactly; with Record<string, ...> the
  // compiler does not notice a misspelt one. Where fields gets undefined as its label, the default
  // label applies, and inputs passed to it come after the name of the field.
  return {
    coltocols_split: [
      note,
      field,
      { label: '*分隔符', path: 'splitchar', editor: oneLetter },
      newColumns,
      lost,
    ],
    coltocols_char: [
      note,
      field,
      { label: '前端分隔符', path: 'splitchar', editor: oneLetter },
      { label: '后端分隔符', path: 'splitchar1', editor: oneLetter },
      newColumns,
      lost,
    ],
    colscombine: [
      note,
      { label: '新增字段名', path: 'fieldname' },
      lost,
      { label: '字段标题', path: 'fieldtitle' },
      columns(
        '来源字段:',
        { label: '字段名', path: 'fieldname', placeholder: '字段名', editor: select(leaving) },
        { label: '连接字符', path: 'linkchar', placeholder: '连接字符' },
      ),
    ],
    coldelete: [note, ...fields('删除字段列表:')],
    colcompare: [
      note,
      field,
      { label: '对比字段', path: 'fieldname1', placeholder: '请选择', editor: select(leaving) },
      { label: '匹配成功值', path: 'trueval' },
      { label: '匹配失败值', path: 'falseval' },
      { label: '匹配结果字段', path: 'newfieldname' },
      lost,
      { label: '匹配结果字段说明', path: 'newfieldtitle' },
    ],
    padding: [
      note,
      { label: '*字段名', path: 'paddingfields', editor: buttonsOf(leaving, { isMany: true }) },
      { label: '填充字符', path: 'paddingstr' },
      { label: '填充方式', path: 'paddingway', editor: buttons(['left', '左侧填充'], ['right', '右侧填充']) },
      { label: '锁定总长度', path: 'locklen', editor: onOff('1', '0') },
      { label: '填充后长度', path: 'maxlen', editor: number(), when: is('locklen', '1') },
    ],
    replace: [
      note,
      field,
      { label: '原内容', path: 'replacestr' },
      {
        label: '替换位置',
        path: 'replaceway',
        editor: buttons(['left', '开头位置'], ['right', '结束位置'], ['all', '任意位置']),
      },
      { label: '新内容', path: 'newstr' },
    ],
    addstr: [
      note,
      field,
      { label: '前方添加内容', path: 'leftstr' },
      { label: '后方添加内容', path: 'rightstr' },
    ],
    delstr: [
      note,
      field,
      { label: '删除字符数量', path: 'delnum', editor: number({ min: 1 }) },
      { label: '删除位置', path: 'delway', editor: buttons(['left', '开头位置'], ['right', '结束位置']) },
    ],
    nullreplace: [note, ...fields(undefined, { inputs: [{ path: 'newvalue', placeholder: '指定值' }] })],
    blankreplace: [
      note,
      {
        label: '删除位置',
        path: 'delway',
        editor: buttons(
          ['start', '开头位置'],
          ['end', '结尾位置'],
          ['startend', '首尾位置'],
          ['all', '任意位置'],
        ),
      },
      ...fields(),
    ],
    fulltohalf: [note, ...fields()],
    dateformat: [
      note,
      ...fields('转换字段列:', {
        inputs: [{ path: 'formatstr', placeholder: '日期格式', editor: select(patterns, { free: true }) }],
      }),
    ],
    datadim: [
      note,
      field,
      { label: '起始位置', path: 'startnum', editor: number({ min: 0 }) },
      { label: '模糊长度', path: 'dimlen', editor: number({ min: 0 }) },
      { label: '随机生成替代字符', path: 'autodimchar', editor: onOff('1', '0') },
      { label: '指定替代字符', path: 'dimchar', placeholder: '替代字符', when: not(is('autodimchar', '1')) },
    ],
    md5: [note, ...fields()],
    hash: [note, ...fields()],
    cusvalue: [
      note,
      ...fields(undefined, {
        link: {
          text: () => '逻辑定义',
          // The entry is a field of cols, so each field can have its own script; on saving, the
          // last one that is not empty becomes the script of the rule.
          open: (entry) => page.setFormula(entry as Target & WashField),
          after: 1,
          // An empty script counts as unset, just like a missing one.
          look: ({ defscript }) => (defscript ? '' : 'unset'),
        },
      }),
    ],
  }
}
