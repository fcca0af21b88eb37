import { findComparison } from '../../common/condition/comparisons'
import { bracketsMatch } from '../../common/flow/conditions'
import { nodesOnCycles, sizeFault } from '../../common/flow/graph'
import type {
  QueryRule,
  RecordRule,
  RuleFlow,
  RuleLine,
  RuleNode,
  RuleParameter,
} from '../../common/flow/rules'
import { say, type Sentence, typed, type Words } from '../../common/sentence'
import { companyOf } from '../company/company'
import { isNumber, type DataModel } from '../company/model'
import { recordFields } from '../company/tables'
import type { Db } from '../core/database'
import { refuse } from '../core/operation'
import { eachInPieces } from '../core/pace'

/** Refuses rules that nobody could follow, and names the node. The rules themselves are for other servers to run. */
export async function checkRules(db: Db, flow: RuleFlow, model: DataModel): Promise<void> {
  if (!flow.nodeList.length) refuse('规则流程中没有节点')
  const tooLarge = sizeFault(flow)
  if (tooLarge) refuse(tooLarge)
  const onCycles = nodesOnCycles(flow)
  await eachInPieces(flow.nodeList, (node) => {
    const at = say`节点[${node.meta.title ?? node.meta.name ?? ''}]`
    const fault = nodeFault(at, db, node, model)
    if (fault) refuse(fault)
    if (onCycles.has(node.id)) refuse(say`${at}存在重复连线`)
  })
}

/** A node, as its faults name it. */
type At = Sentence

function nodeFault(
  at: At,
  db: Db,
  { meta: { prop, data = {} } }: RuleNode,
  model: DataModel,
): Words | undefined {
  const { params = [], rules = [] } = data
  if (prop === 'vovalidate') {
    return (
      first(params, (param) => parameterFault(at, param, model)) ??
      first(rules, (rule) => ruleFault(at, rule, params))
    )
  }
  if (prop === 'sqlvalidate') return first(rules, (rule) => queryFault(at, db, rule))
  return ['sqlexec', 'voupdate', 'for', 'webapi', 'start', 'end'].includes(prop)
    ? undefined
    : say`${at}的类型无法识别`
}

function first<Entry>(entries: Entry[], faultOf: (entry: Entry) => Words | undefined): Words | undefined {
  for (const entry of entries) {
    const fault = faultOf(entry)
    if (fault) return fault
  }
  return undefined
}

function parameterFault(at: At, param: RuleParameter, model: DataModel): Words | undefined {
  const { paraname = '', paratype = '', tabtext = '', field = '', paravalue = '' } = param
  if (!paraname.trim()) return say`${at}有参数没有名称`
  const parameter = say`${at}的参数[${typed(paraname)}]`
  switch (paratype) {
    case '':
      return undefined
    case 'expression':
      return paravalue.trim() ? undefined : say`${parameter}没有表达式`
    case 'head':
      return headFields(model).has(field) ? undefined : say`${parameter}没有选择表头字段`
    default: {
      const body = model.bodies?.find(({ title }) => title === tabtext)
      const found = body?.fields.find((each) => each.name === field)
      if (!found) return say`${parameter}没有选择表体字段`
      return ['sum', 'avg'].includes(paratype) && !isNumber(found)
        ? say`${parameter}的字段不是数字`
        : undefined
    }
  }
}

function ruleFault(
  at: At,
  { conditions = [], validates = [] }: RecordRule,
  params: RuleParameter[],
): Words | undefined {
  const names = new Set(params.map(({ paraname }) => paraname))
  if (!bracketsMatch(conditions)) return say`${at}的判断条件左右括号不匹配`
  if (!validates.length) return say`${at}没有结论`
  return first([...conditions, ...validates], (line) => {
    if (!line.field || !names.has(line.field))
      return say`${at}的规则中，参数[${typed(line.field ?? '')}]不存在`
    return comparisonFault(at, line)
  })
}

const comparisonFault = (at: At, { compare = '' }: RuleLine) =>
  compare === '=' || findComparison(compare) ? undefined : say`${at}的规则中，比较方式[${compare}]无法识别`

function queryFault(
  at: At,
  db: Db,
  { linktype, sql = '', voucherno = '', conditions = [] }: QueryRule,
): Words | undefined {
  if (linktype === 'sql') return sql.trim() ? undefined : say`${at}没有填写SQL语句`
  const model = companyOf(db).models.get(voucherno)
  if (!model) return say`${at}的数据模型[${voucherno}]不存在`
  const known = allFields(model)
  return first(conditions, (line) =>
    line.field && known.has(line.field)
      ? comparisonFault(at, line)
      : say`${at}的条件中，字段[${line.field ?? ''}]不存在`,
  )
}

/** Rules name the same few models again and again. */
function onceForEach<Value>(read: (model: DataModel) => Value): (model: DataModel) => Value {
  const found = new WeakMap<DataModel, Value>()
  return (model) => {
    const value = found.get(model) ?? read(model)
    found.set(model, value)
    return value
  }
}

const headFields = onceForEach(recordFields)
const allFields = onceForEach(
  (model) =>
    new Set([
      ...recordFields(model).keys(),
      ...(model.bodies ?? []).flatMap(({ fields }) => fields.map(({ name }) => name)),
    ]),
)
