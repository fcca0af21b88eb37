/*
 * Tells the settings panel which rows a node of a flow shows, chosen by `rowsOfNode` from three
 * tables: one for automatic nodes, one for copies and one for the other kinds. A row names the
 * path of its setting, counted from the node's meta, its editor and, in `when`, the condition
 * under which it appears. Rows that depend on how approvers are picked come from
 * `settingsOfKinds`, which the copy and approval tables both spread in with ranges of their own.
 */
import { h, type FunctionalComponent } from 'vue'
import type { ApprovalMeta, NodeKind } from '@common/flow/approval'
import {
  branchCondition,
  entryCondition,
  personCondition,
  type ConditionPlace,
} from '@common/flow/condition-places'
import { all, is, not } from '@/components/designer/panel/conditions'
import {
  action,
  area,
  buttons,
  heading,
  number,
  onOff,
  own,
  readOnly,
  select,
  type Choice,
  type OwnProps,
  type PanelRow,
  type Target,
} from '@/components/designer/panel/rows'
import { getLang } from '@/lib/translation'
import ActionNotes from './ActionNotes.vue'
import { chosenPeople, chosenPositions, chosenRoles, type ApproverList } from './approver-lists'
import ApproverEntries from './ApproverEntries.vue'
import BranchOrder from './BranchOrder.vue'
import ConditionField from './ConditionField.vue'
import { openRights } from './field-rights'
import { openNotice } from './notice'

/**
 * The owner handed on is the node's `data` and not the node, because the keys that a
 * `ConditionPlace` names are looked up directly on it, as `conditionsOf` does too.
 */
function condition(place: ConditionPlace, note: string, label = '') {
  const field: FunctionalComponent<OwnProps> = ({ id, target, panel }) =>
    h(ConditionField, { id, label, note, panel, place, owner: target.data as Target })
  return own(field)
}

function approvers(list: ApproverList) {
  const entries: FunctionalComponent<OwnProps> = ({ target, panel }) =>
    h(ApproverEntries, { target, panel, list })
  return own(entries)
}

const branchOrder: FunctionalComponent<OwnProps> = ({ target, panel }) =>
  h(BranchOrder, { meta: target as unknown as ApprovalMeta, panel })

/**
 * The kinds asked for have to match the values of the `data.pertype` buttons in `copyRows` and
 * `approvalRows`; a value changed in one place only would leave its settings hidden.
 */
const asks = (...kinds: string[]) => is('data.pertype', ...kinds)
/**
 * Lies outside the real levels, which start at 1, so it can share their setting; choosing it
 * brings up the row for a typed condition.
 */
const matching = -1

/** The level of a superior, or the condition that their department meets. */
function superior(kind: string, path: string, pattern: string, { highest, other }: Levels): PanelRow[] {
  // With `highest` 6 and the pattern '{0}级主管' the choices run from 1级主管 to 6级主管 and end with '-1'
  // under the label in `other`.
  const choices = (): Choice[] => [...levels(highest, pattern), [String(matching), other]]
  // The second path is the first with 'cond' added, so 'data.depzg' goes with 'data.depzgcond'.
  // Its `when` accepts -1 both as a number and as text: the choice itself gives text, while the
  // other levels are numbers.
  return [
    {
      label: '我的',
      path,
      editor: select(choices, { free: true, clearable: true }),
      placeholder: '请选择',
      when: asks(kind),
    },
    {
      path: `${path}cond`,
      editor: area(3),
      placeholder: '请输入条件',
      note: '从提交人的部门逐级向上，由第一个符合条件的部门的负责人审批',
      when: all(asks(kind), is(path, matching, String(matching))),
    },
  ]
}

interface Levels {
  highest: number
  other: string
}

/** `pattern` names a level, as "{0}级主管" does. */
const levels = (highest: number, pattern: string): Choice[] =>
  Array.from({ length: highest }, (_, index) => [
    index + 1,
    getLang(pattern).replace('{0}', String(index + 1)),
  ])

/**
 * Kind '1' has no row here. Kind '5' has two, although the copy table offers no button for it;
 * there they stay hidden unless the node already holds '5'.
 */
const settingsOfKinds = (range: Levels): PanelRow[] => [
  { editor: approvers(chosenPeople), when: asks('2') },
  { editor: approvers(chosenPositions), when: asks('3') },
  { editor: approvers(chosenRoles), when: asks('8') },
  ...superior('4', 'data.depzg', '{0}级主管', range),
  ...superior('7', 'data.depfg', '{0}级部门分管领导', range),
  {
    label: '终止于向上',
    path: 'data.depdeep',
    editor: select(() => levels(range.highest, '{0}级主管'), { free: true, clearable: true }),
    placeholder: '请选择',
    when: asks('5'),
  },
  {
    path: 'data.depdeepcond',
    editor: area(3),
    placeholder: '请输入终止条件',
    note: '部门终止条件中不允许有子查询，只能使用部门表字段，可以使用{字段表}获取单据表头字段',
    when: asks('5'),
  },
  { editor: condition(personCondition, '按人员资料查找：符合条件的人员都会收到单据'), when: asks('6') },
]

/**
 * Spread in at the head of both `copyRows` and `approvalRows`, so a row added here shows for all
 * kinds that use them; `automaticRows` has its own row for the name.
 */
const nodeRows: PanelRow[] = [
  { label: '节点ID', path: 'id', editor: readOnly() },
  { label: '节点名称', path: 'desc' },
  { label: '移动提醒', path: 'data.bwx', editor: onOff() },
  { label: '邮件提醒', path: 'data.bemail', editor: onOff() },
  { label: '短信提醒', path: 'data.bmobile', editor: onOff() },
]

const copyRows: PanelRow[] = [
  ...nodeRows,
  {
    label: '选择抄送人',
    path: 'data.pertype',
    editor: buttons(
      ['1', '自己'],
      ['2', '人员1'],
      ['3', '职位'],
      ['8', '角色(用户组)'],
      ['4', '部门主管'],
      ['7', '部门分管领导'],
      ['6', '指定条件'],
    ),
  },
  ...settingsOfKinds({ highest: 6, other: '自定义条件' }),
]

/**
 * Has to match the '1' that the `data.checkjoin` switch is given, or the rows about voting would
 * not follow the switch.
 */
const isVote = is('data.checkjoin', '1')

/**
 * Two rows edit `data.ipasscount`, and their conditions exclude each other: one shows without a
 * vote, the other in a vote by 'count'. With 'rate' a percentage from 1 to 100 takes their place,
 * and with 'all' none of the three shows. The branch condition and the branch order need `prop`
 * 'condition'; the signature shows for 'approval' as well, but not for 'work'.
 */
const approvalRows: PanelRow[] = [
  ...nodeRows,
  { label: '不参与审批合并', path: 'data.notcombine', editor: onOff('1', '0') },
  { label: '审批签名', path: 'data.bsign', editor: onOff(), when: is('prop', 'approval', 'condition') },
  {
    label: '选择审批人',
    path: 'data.pertype',
    editor: buttons(
      ['1', '自己'],
      ['2', '人员'],
      ['3', '职位'],
      ['8', '角色(用户组)'],
      ['4', '部门主管'],
      ['7', '部门分管领导'],
      ['5', '多级主管'],
      ['6', '指定条件'],
    ),
  },
  ...settingsOfKinds({ highest: 19, other: '自定义匹配条件' }),
  { editor: condition(entryCondition, '单据到达本节点时判断：不满足则跳过本节点，继续流转', '入口条件') },
  {
    editor: condition(branchCondition, '选择分支时判断：满足才进入本分支，不满足则看下一分支', '转入条件'),
    when: is('prop', 'condition'),
  },
  { editor: own(branchOrder), when: is('prop', 'condition') },
  { label: '修改设定', editor: action('字段权限', openRights, 'data.editinfo.0') },
  { label: '审批标准', editor: action('编辑内容', openNotice, 'data.notice') },
  {
    label: '多人会签',
    path: 'data.checkjoin',
    editor: onOff('1', '0'),
    note: '该节点所有人都需要审批，每人都可以选择通过或驳回，通过选择通过的人数进行表决',
  },
  { label: '通过人数', path: 'data.ipasscount', editor: number({ min: 1 }), when: not(isVote) },
  { label: '会签选项', editor: heading(), when: isVote },
  {
    label: '表决通过方式',
    path: 'data.passtype',
    editor: buttons(['all', '全部同意'], ['count', '指定人数'], ['rate', '指定比例']),
    when: isVote,
  },
  {
    label: '通过人数',
    path: 'data.ipasscount',
    editor: number({ min: 1 }),
    when: all(isVote, is('data.passtype', 'count')),
  },
  {
    label: '通过比例 (%)',
    path: 'data.ipassrate',
    editor: number({ min: 1, max: 100 }),
    when: all(isVote, is('data.passtype', 'rate')),
  },
  {
    label: '所有人驳回时节点自动驳回',
    path: 'data.allreject',
    editor: onOff('1', '0'),
    note: '该节点所有人都驳回时，流程整体驳回',
    when: isVote,
  },
  {
    label: '表决通过后流程',
    path: 'data.passway',
    editor: buttons(['end', '流程结束'], ['next', '继续流转']),
    when: isVote,
  },
  {
    label: '表决不通过流程',
    path: 'data.notpassway',
    editor: buttons(['reject', '流程驳回'], ['next', '继续流转']),
    note: '如果为流程最后一个节点，则自动驳回',
    when: isVote,
  },
  { editor: heading(), when: isVote },
  { label: '标准处理时间(小时)', path: 'data.ihour', editor: number() },
]

/**
 * The rows for the assembly and its class use the opposite of this, so a further type that calls
 * an address has to be added here, or it would ask for a class instead.
 */
const callsWeb = is('data.eventtype', 'callapi', 'outflow')

const automaticRows: PanelRow[] = [
  { label: '节点名称', path: 'desc' },
  {
    label: '动作类型',
    path: 'data.eventtype',
    editor: buttons(['calldll', '执行构件'], ['callapi', '执行WebAPI'], ['outflow', '转外部流程']),
  },
  { editor: own(ActionNotes) },
  { label: 'WebAPI地址', path: 'data.weburl', when: callsWeb },
  {
    label: '等待结果返回',
    path: 'data.webapiwait',
    editor: onOff(),
    note: '如果不需要等待结果返回，系统发起异步webapi请求后会继续往下执行，不阻塞等待请求结果',
    when: callsWeb,
  },
  { label: '程序集名称', path: 'data.assmname', when: not(callsWeb) },
  {
    label: '类全名',
    path: 'data.classname',
    note: '1、如果构件执行失败，上一级审批会自动提示并且审批不成功',
    when: not(callsWeb),
  },
]

/**
 * Kinds that aren't named here fall through to `approvalRows`, among them 'condition' and 'work';
 * what differs between those is settled by `when` in the rows.
 */
export function rowsOfNode(kind: NodeKind): PanelRow[] {
  if (kind === 'auto') return automaticRows
  return kind === 'cc' ? copyRows : approvalRows
}
