/*
 * Describes the designer of business rule flows: its kinds of node, the settings rows of nodes and
 * links, and the operations that read and store a flow. Loading a flow fills one list of model
 * fields, which the rows look up when their choices are asked for; they can therefore be built
 * before the fields arrive. Self-validation nodes edit named parameters and the rules that refer
 * to them, while query nodes edit rules found by the index in a row's path. The other kinds of
 * node get only a title row.
 */
import { h, shallowRef, type FunctionalComponent } from 'vue'
import { comparisons } from '@common/condition/comparisons'
import type { ListedField } from '@common/flow/map'
import type { QueryRule, RuleKind, RuleMeta, RuleNodeData, RuleParameter } from '@common/flow/rules'
import { is } from '@/components/designer/panel/conditions'
import type { Holder } from '@/components/designer/panel/holders'
import type { Panel } from '@/components/designer/panel/panel'
import {
  area,
  buttons,
  heading,
  list,
  own,
  select,
  type Choice,
  type ListEditor,
  type OwnProps,
  type PanelRow,
  type Target,
} from '@/components/designer/panel/rows'
import { textOf } from '@/lib/format/text'
import { tellFailure } from '@/lib/tell-failure'
import { fieldChoices, listedFields, fieldTitle, takeModel } from '../map/fields'
import type { FlowKind } from '../map/kind'
import ModelField from '../map/ModelField.vue'
import { bodyTitles, fieldsFor, inOrder, isSummed } from './fields'
import FormulaField from './FormulaField.vue'
import RecordRules from './RecordRules.vue'

/**
 * The template is what gets stored, the label is what the user sees.
 */
const comparisonChoices: Choice[] = comparisons.map(({ template, label }) => [template, label])
const compare: PanelRow = { path: 'compare', editor: select(comparisonChoices), placeholder: '比较方式' }
/**
 * With a single choice that can be cleared, the select works as a switch: the path holds either
 * the bracket or nothing.
 */
const bracket = (path: 'left' | 'right', sign: string): PanelRow => ({
  path,
  editor: select([[sign, sign]], { clearable: true }),
  placeholder: sign,
})
const removable = { fixed: true } satisfies ListEditor

/**
 * `data` is a function so that each new node gets arrays and entries of its own; with shared ones,
 * editing one node would change the others.
 */
const ruleNodes: readonly { prop: RuleKind; label: string; data(): RuleNodeData }[] = [
  {
    prop: 'vovalidate',
    label: '模型自校验',
    data: () => ({
      params: [
        {
          paraname: '',
          paravalue: '',
          paratype: '',
          dbtype: 'string',
          tabtext: '',
          field: '',
          expression: '',
        },
      ],
      rules: [
        {
          conditions: [{ and: 'and', left: '', field: '', compare: '', value: '', right: '' }],
          validates: [{ field: '', compare: '', value: '', errmsg: '' }],
        },
      ],
    }),
  },
  {
    prop: 'sqlvalidate',
    label: 'SQL查询校验',
    // Starting as 'vo' shows the model and its conditions first; the SQL row stays hidden until
    // linktype is 'sql'.
    data: () => ({
      rules: [{ linktype: 'vo', sql: '', voucherno: '', conditions: [{ left: '', compare: '', right: '' }] }],
    }),
  },
  { prop: 'sqlexec', label: '执行SQL', data: () => ({}) },
  { prop: 'voupdate', label: '模型自更新', data: () => ({}) },
  { prop: 'for', label: '循环', data: () => ({}) },
  { prop: 'webapi', label: '调用API', data: () => ({}) },
]

const parameterOf = (entry: Target) => entry as RuleParameter

/** The lines that name a parameter, unless they may mean another one of that name. */
function linesAbout({ paraname }: Target, { config }: Panel): Holder[] {
  // The lines come from the whole node, since a parameter can be used in several rules.
  const { params = [], rules = [] } = (config as unknown as RuleMeta).data ?? {}
  // The entry itself is counted too, so one match means that the name is unique. With two
  // parameters called 折扣 the count is 2 and no line is returned.
  if (params.filter((param) => param.paraname === paraname).length > 1) return []
  // Conditions and conclusions are returned whatever parameter they name; the comparison with
  // `paraname` is not made here.
  const lines = rules.flatMap(({ conditions = [], validates = [] }) => [...conditions, ...validates])
  return lines.map((line) => [line as Target, 'field'])
}

/** What a designer of rule flows offers. Each page has its own, with the fields of its model. */
export function createRuleKind(): FlowKind<RuleMeta> {
  /** Of the records that the rules are for. */
  const fields = shallowRef<ListedField[]>([])
  // The code of the model whose fields are loaded or on their way, '' if there is none.
  let model = ''

  async function takeFlowModel(code: string): Promise<void> {
    if (!code || code === model) return
    // Set before the request, so that a second load of the same model meanwhile doesn't ask again.
    // The former fields stay until the new ones arrive.
    model = code
    try {
      fields.value = inOrder(await listedFields(code))
    } catch (error) {
      // The next load asks again.
      model = ''
      tellFailure(error)
    }
  }

  /** After another type or table, a field may be none of those to choose from. */
  function dropForeignField(entry: Target, panel: Panel): void {
    const param = parameterOf(entry)
    // An empty list means that the fields aren't known yet, not that none fits. Without this
    // check, a change made before they arrive would wipe a valid stored field.
    if (!param.field || !fields.value.length) return
    // For example, a text field chosen for 'max' is no longer offered once the type is 'sum', so
    // it is emptied; a numeric field of the same table stays.
    const isOffered = fieldsFor(param, fields.value).some(({ cfieldname }) => cfieldname === param.field)
    if (!isOffered) panel.edit(entry, 'field', '')
  }

  // Made once for each kind and not while rendering, because Vue remounts a component whose type
  // is a new function. It reads the fields as it renders, so it is drawn again when they arrive.
  const formula: FunctionalComponent<OwnProps> = ({ id, target, panel }) =>
    h(FormulaField, { id, target, panel, fields: fields.value })

  const parameters: ListEditor = {
    ...removable,
    inputs: [
      { path: 'paraname', placeholder: '参数名称', heldAt: linesAbout },
      {
        path: 'paratype',
        editor: select([
          ['head', '表头字段'],
          ['', '固定值'],
          ['sum', '汇总值'],
          ['max', '最大值'],
          ['min', '最小值'],
          ['avg', '平均值'],
          ['expression', '表达式'],
        ]),
        placeholder: '请选择',
        // Sets the data type anew with each change of type, also over one chosen by hand: 'number'
        // for sum, max, min and avg, 'string' for the rest. The new paratype must already be in
        // the entry, as both steps read it from there.
        afterEdit(entry, panel) {
          panel.edit(entry, 'dbtype', isSummed(parameterOf(entry)) ? 'number' : 'string')
          dropForeignField(entry, panel)
        },
      },
      {
        path: 'dbtype',
        editor: select([
          ['number', '数字'],
          ['string', '字符'],
          ['date', '日期'],
        ]),
        placeholder: '类型',
      },
      {
        path: 'tabtext',
        editor: select(() => bodyTitles(fields.value)),
        placeholder: '选择表',
        // Only summed values need a table; head fields are recognised by their `bhead` mark
        // instead.
        when: (entry) => isSummed(parameterOf(entry)),
        afterEdit: dropForeignField,
      },
      {
        path: 'field',
        editor: select((entry) => fieldChoices(fieldsFor(parameterOf(entry), fields.value), fieldTitle)),
        placeholder: '字段',
        // Fixed values and expressions have no field. They use `paravalue`, for which there are
        // two rows whose conditions exclude each other: a plain input for an empty type and the
        // formula editor for 'expression'.
        when: (entry) => entry.paratype === 'head' || isSummed(parameterOf(entry)),
      },
      { path: 'paravalue', placeholder: '参数值', when: (entry) => !entry.paratype },
      { path: 'paravalue', editor: own(formula), when: is('paratype', 'expression') },
    ],
    add: {
      text: '添加参数',
      entry: () => ({ paraname: '', paravalue: '', paratype: '', dbtype: 'string' }),
    },
  }

  // The target is the node's whole meta, because the row that holds this editor has no path. That
  // is how the rules can offer the names of the parameters beside them.
  const recordRules: FunctionalComponent<OwnProps> = ({ target, panel }) => {
    const { params = [] } = (target as unknown as RuleMeta).data ?? {}
    // Parameters without a name can't be referred to, so they are left out.
    const names = params.map(({ paraname = '' }) => paraname).filter(Boolean)
    const parameter: PanelRow = { path: 'field', editor: select(names), placeholder: '参数' }
    const conditions: ListEditor = {
      ...removable,
      inputs: [
        {
          path: 'and',
          editor: select([
            ['and', '并且'],
            ['or', '或者'],
          ]),
        },
        bracket('left', '('),
        parameter,
        compare,
        { path: 'value' },
        bracket('right', ')'),
      ],
      add: {
        text: '添加条件',
        entry: () => ({ and: 'and', left: '', field: '', compare: '=', value: '', right: '' }),
      },
    }
    const validates: ListEditor = {
      ...removable,
      inputs: [
        parameter,
        compare,
        { path: 'value', placeholder: '值' },
        { path: 'errmsg', placeholder: '错误信息' },
      ],
      add: { text: '添加结论', entry: () => ({ field: '', compare: '=', value: '', errmsg: '' }) },
    }
    return h(RecordRules, { target, panel, conditions, validates })
  }

  const modelField: FunctionalComponent<OwnProps> = (props) =>
    h(ModelField, {
      ...props,
      async onPick({ ccode }) {
        // Looked up before the wait, so the picked model goes to the rule it was picked for, even
        // if the panel shows another node by then.
        const rule = queryRule(props.target, props.row.path)
        props.panel.touch()
        // The second touch happens only if takeModel reports success.
        if (await takeModel(rule, ccode)) props.panel.touch(true)
      },
    })

  /** A node keeps the one rule that it was made with, but others may have stored more. */
  function queryRows(index: number): PanelRow[] {
    // Builds paths such as 'data.rules.0.sql'. queryRule takes the index from the third part, so
    // both have to change together.
    const at = (key: keyof QueryRule) => `data.rules.${index}.${key}`
    return [
      { label: '没有找到符合条件的记录时，单据不能保存', editor: heading() },
      { label: '查询类型', path: at('linktype'), editor: buttons(['sql', 'SQL语句'], ['vo', '数据模型']) },
      { label: '数据模型', path: at('voucherno'), editor: own(modelField), when: is(at('linktype'), 'vo') },
      {
        label: '条件集合',
        path: at('conditions'),
        when: is(at('linktype'), 'vo'),
        editor: list({
          ...removable,
          inputs: [
            {
              path: 'field',
              // The entries don't know their rule, but the panel's record does.
              editor: select((_entry, { config }) => fieldChoices(queryRule(config, at('voucherno')).fields)),
              placeholder: '参数',
            },
            compare,
            {
              path: 'value',
              editor: select(() => fieldChoices(fields.value, fieldTitle), { free: true, clearable: true }),
            },
          ],
          add: { text: '添加条件', entry: () => ({ field: '', compare: '=', value: '' }) },
        }),
      },
      {
        label: 'SQL语句',
        note: '{字段名}是单据表头的值',
        path: at('sql'),
        editor: area(2),
        placeholder: '请输入SQL语句',
        when: is(at('linktype'), 'sql'),
      },
    ]
  }

  // By a node's `prop`; a kind that is missing here adds no rows of its own.
  const settings: Partial<Record<string, (meta: RuleMeta) => PanelRow[]>> = {
    vovalidate: () => [
      { label: '自定义参数', editor: heading() },
      { path: 'data.params', editor: list(parameters) },
      { editor: own(recordRules) },
    ],
    // One group of rows for each stored rule, so a node with two rules shows the paths of index 0
    // and then those of index 1.
    sqlvalidate: ({ data }) => (data?.rules ?? []).flatMap((_, index) => queryRows(index)),
  }

  return {
    name: '业务规则设计',
    read: 'sysrun_getruleflow',
    write: 'sysrun_saveruleflow',
    drawerWidth: 600,
    nodes: ruleNodes.map(({ prop, label, data }) => ({
      label,
      meta: () => ({ prop, name: label, desc: '', data: data() }),
    })),
    heading: ({ name = '' }) => name,
    detail: ({ title = '' }) => title,
    nodeRows: (meta) => [{ label: '单据名称', path: 'title' }, ...(settings[meta.prop]?.(meta) ?? [])],
    linkRows: () => [{ label: '线条描述', path: 'title' }],
    // Not awaited: the flow opens at once, and takeFlowModel reports a failed request itself.
    loaded: ({ cvoucherno }) => void takeFlowModel(textOf(cvoucherno)),
  }
}

/** The rule to which a row's path belongs. */
function queryRule(target: Target, path = ''): QueryRule {
  // From 'data.rules.1.voucherno' the split gives '1' as third part, hence the second rule.
  // Without a path the index is NaN and the result is a new empty object, which belongs to no
  // flow: good for reading, but what is written to it is lost.
  const { rules = [] } = (target as unknown as RuleMeta).data ?? {}
  return rules[Number(path.split('.')[2])] ?? {}
}
