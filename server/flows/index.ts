/*
 * Turns requests about approval flows into operations: submitting or withdrawing a record,
 * deciding on one or many, adding signers, handing over, urging and reading what happened.
 * Handlers first check that the user may use the record, then leave the change to functions such
 * as submit, decide and handOver. Decisions meet in decideAll, which reads the named tasks, limits
 * the work and runs them through allOrNone, so that either all go through or the request is
 * refused with what stands in the way. A run's id travels as "version" throughout.
 */
import { faultIn } from '../../common/fault'
import { say, typed } from '../../common/sentence'
import { decodeField } from '../core/fields'
import { sendMessage } from '../core/messages'
import {
  commaList,
  flag,
  operation,
  refuse,
  remark,
  reply,
  required,
  longText,
  requiredLongText,
  text,
  unread,
} from '../core/operation'
import type { Db } from '../core/database'
import type { CallContext, Field, ValuesOf } from '../core/operation'
import { mayUse } from '../core/rights'
import { oneAfterAnother, takeSaid } from '../core/said'
import { newestLines, noteAction } from '../records/log'
import { checkShown, readHead, readRecord, setState } from '../records/store'
import { allowedModel, allowedRecord, checkButton, ownForm } from '../rights/forms'
import { hasTask } from '../rights/task-access'
import { withQueries } from '../rules/queries'
import type { SignerPlace, SignerRule } from './engine'
import { addSigners, decide, handOver, holdUp, urge, type Decision, type TaskName } from './decisions'
import { definitionOperations, trialOf } from './definitions'
import { approvalRecords, stepSentences } from './history'
import { inboxOperations } from './inbox'
import { addressOf } from './notifications'
import { Unanswered, withOutside, type Question } from './outside'
import { personOperations } from './people'
import { mostTasks } from './route'
import { findRun, submit, titleOf, withdraw, type Run } from './runs'
import { checkHandOver, withHandOver } from './stranded'

function oneOf<Choice extends string>(choices: readonly Choice[]): Field<Choice> {
  // The choice found is returned, not the value sent, which narrows the type. With `??` an empty
  // string passes where it is listed: '' in ['', '0', '1'] gives '', while '2' is refused.
  return (value, name) => choices.find((choice) => choice === value) ?? refuse(say`参数 ${name} 无效`)
}

const places: Field<SignerPlace> = oneOf(['next', 'pre', 'cur'])
const rules: Field<SignerRule> = oneOf(['all', 'one', 'onebyone'])

/**
 * Keys are the texts that a request sends as ispass, so the number 1 would find nothing. Whoever
 * reads the map has to deal with an unknown key, as sysrun_flowvery does by refusing.
 */
const actions = new Map<string, Decision['action']>([
  ['0', 'reject'],
  ['1', 'agree'],
  ['2', 'back'],
  ['3', 'return'],
])

/**
 * Here the signature is already decoded: a PNG data URL, or '' when nobody signed.
 */
interface NamedTask extends TaskName {
  signature: string
}

/**
 * Reads "voucher type^key^node^version^sp^signature", joined by ",". Lists also say how often each record had been changed
 * on its way when they showed it.
 */
function readTasks(info: string, context: CallContext, seen = ''): NamedTask[] {
  const entries = commaList(info)
  // Counts belong to entries by position, and split keeps empty places: ",3" leaves the first
  // entry with '' and gives the second "3". An entry beyond the end of the list gets undefined.
  const changes = seen.split(',')
  if (!entries.length) refuse('审批信息不完整')
  return entries.map((entry, at) => {
    // The fifth part is skipped and missing parts become ''. "order^K1^n2^17" gives model order,
    // key K1, node n2, version 17 and no signature; the check below needs only the first four.
    const [model = '', key = '', node = '', version = '', , signature = ''] = entry.split('^', 6)
    if (!model || !key || !node || !version) refuse('审批信息不完整')
    const run = allowedRun(model, version, context)
    // The run was found by version alone, so the key sent beside it must be that of the run's
    // record. Otherwise a decision meant for one record could land on another.
    if (run.record_key !== key) refuse('审批信息与单据不符')
    // An empty signature stays '' and isn't decoded. Anything else must decode to a PNG data URL
    // from beginning to end, as the pattern is tied to both.
    const picture = signature && context.cipher.decode(signature)
    if (signature && !/^data:image\/png;base64,[\w+/=]+$/.test(picture)) refuse('签名不是有效的图片')
    return { version, node, signature: picture, changes: changes[at] }
  })
}

/** A record's way, for those who may use the record. */
function allowedRun(vo: string, version: string, { db, user }: CallContext): Run {
  const run = findRun(db, version)
  // The record's key comes from the run, but the model comes from the caller, which is why the
  // last line of this function compares the two models.
  const model = allowedRecord(vo, run.record_key, { db, user })
  // Nothing tells any more who might see a deleted record, and runs are numbered in turn.
  const isOpen =
    run.submitter === user.code ||
    hasTask(db, user, { model: model.code, key: run.record_key }) ||
    readHead(db, model, run.record_key, ['keyid'])
  // A run of another model and a run that the user may not see get the same answer as one that
  // doesn't exist, so the refusal doesn't tell them apart.
  return isOpen && run.model === model.code ? run : refuse('审批流程不存在')
}

/** Runs are numbered in turn: whoever may not read a record doesn't hear its name by trying to act on it. */
const checkRun = (version: string, context: CallContext): void =>
  void allowedRun(findRun(context.db, version).model, version, context)

const mostFaults = 10

/** Whoever decides on several records at once reads which ones stand in the way. */
function allOrNone<Task extends TaskName>(db: Db, tasks: Task[], decideOn: (task: Task) => void): void {
  // Questions and faults are gathered over all tasks before anything is thrown. By then decideOn
  // has run for the tasks without faults, and nothing here takes that back: the throw has to reach
  // the transaction around them.
  const questions: Question[] = []
  const faults = tasks.flatMap((task) => {
    try {
      const fault = faultIn(() => decideOn(task))
      if (!fault) return []
      const run = findRun(db, task.version)
      // A single record needs no title before its fault, nor does a fault that already names it.
      // With several records the title tells which one is meant.
      return tasks.length === 1 || String(fault).includes(run.title) ? fault : say`${titleOf(run)}：${fault}`
    } catch (error) {
      // Only open questions are put off until the other tasks have been tried; another error ends
      // the whole request at once.
      if (!(error instanceof Unanswered)) throw error
      questions.push(...error.questions)
      return []
    }
  })
  // The number left over is worked out before splice shortens the list: 13 faults become the first
  // ten and a line that speaks of 3 more.
  if (faults.length > mostFaults)
    faults.splice(mostFaults, Infinity, say`另外还有 ${faults.length - mostFaults} 项`)
  if (faults.length) refuse(oneAfterAnother(faults))
  // Others are asked when nothing here stands in the way.
  if (questions.length) throw new Unanswered(questions)
}

/** More records than anybody decides on at once. */
export const mostDecisions = 500

/** Many decisions are one transaction, which everybody waits for: each goes through all tasks of its run. */
function checkWork(db: Db, decisions: TaskName[], notify: string[] = []): void {
  // A single decision is never held up by its size, however many tasks its run has.
  if (decisions.length < 2) return
  if (decisions.length > mostDecisions) refuse(say`一次最多审批 ${mostDecisions} 张单据，请分几次审批`)
  // The versions travel as one JSON parameter, so the statement stays the same for 2 or 500 runs.
  // They are texts, hence the cast in the join. A run named twice is counted twice.
  const runs = JSON.stringify(decisions.map(({ version }) => version))
  const count = db.value<number>(
    'select count(*) from json_each(?) join flow_tasks on run = cast(value as integer)',
    runs,
  )
  // Everybody to be notified counts once for each decision: 200 records with 3 people to notify
  // add 600 to the tasks that their runs already have.
  if ((count ?? 0) + decisions.length * notify.length > mostTasks)
    refuse('这些单据的审批和知会人员太多，请分几次审批')
}

/**
 * Shared by sysrun_flowvery and sysrun_backveryvoucher, and the type of decideAll's input follows
 * from it. The second operation reads ispass as well, but its action is 'back' whatever that says.
 */
const decisionFields = {
  info: requiredLongText,
  ispass: text,
  memo: remark,
  zolva_timstamp: text,
  task: text,
  notify: commaList,
  notifymemo: remark,
}

/** Decides on all records that a request names. */
function decideAll(
  context: CallContext,
  sent: Omit<ValuesOf<typeof decisionFields>, 'ispass'>,
  decision: Pick<Decision, 'action'> & Partial<Decision>,
  { changes, urgent }: { changes?: string; urgent?: string } = {},
) {
  const { db } = context
  const { info, memo, task: number, notify, notifymemo: notice, zolva_timstamp: stamp } = sent
  // Reading the tasks checks the rights to each record, and checkWork limits the amount. Both come
  // before withOutside, so a request that fails here changes nothing.
  const tasks = readTasks(info, context, changes)
  checkWork(db, tasks, notify)
  return withOutside(context, (actor) => {
    allOrNone(db, tasks, ({ signature, ...task }) => {
      // An absent or empty value leaves the run's mark as it is; '1' sets it to 1, anything else
      // to 0.
      if (urgent) db.run('update flow_runs set urgent = ? where id = ?', Number(urgent === '1'), task.version)
      // The decision is spread last, so its notice replaces the one from the request.
      // sysrun_flowvery relies on this to pass a notice that may have come from another field. The
      // one task number sent goes with every task.
      decide(db, { ...task, task: number }, { memo, signature, stamp, notify, notice, ...decision }, actor)
    })
    return reply({ success: true })
  })
}

const taskFields = { version: required, nodeid: required }

export const flowOperations = [
  ...definitionOperations,
  ...inboxOperations,
  ...personOperations,

  operation(
    'sysrun_flowcommit',
    {
      fields: {
        vo: required,
        key: required,
        comtype: oneOf(['', '0', '1']),
        formid: text,
        flowtest: flag,
        urgent: flag,
        userid: text,
        zolva_timstamp: text,
      },
      right: 'user',
      changes: 'again',
    },
    async ({ vo, key, comtype, formid, flowtest, urgent, userid, zolva_timstamp: stamp }, context) => {
      const { db, user, now } = context
      const actor = { person: user.code, now }
      // A trial comes before the other branches and returns from here, so comtype has no effect on
      // it and nothing is submitted or withdrawn.
      if (flowtest) {
        if (!mayUse(user, 'designer')) refuse('只有应用设计人员可以测试流程')
        return trialOf(context, { vo, key, userid })
      }
      // Only '0' withdraws; both '' and '1' go on to submit.
      if (comtype === '0') {
        const model = allowedRecord(vo, key, { db, user })
        checkButton('button_uncommit', model, key, { db, user })
        // Being an administrator is passed on as a flag instead of being decided here: withdraw is
        // told who acts and whether that person is one.
        withdraw(db, model, key, actor, mayUse(user, 'admin'))
        return undefined
      }
      const model = allowedModel(vo, { db, user }, 'button_commit', key)
      // Messages open the record in this form.
      const form = ownForm(formid, { db, user }, key)
      // The form's id is stored with the submission, so a form that doesn't hold this model is
      // refused before the run begins.
      if (!form.models.includes(model.code)) refuse(say`这张表单不能提交${model.title}`)
      const submission = { key, form: form.id, urgent, stamp }
      // Awaited so that a refusal during submission still reaches the caller; the result itself is
      // dropped.
      await withQueries(context, () =>
        withOutside(context, (submitter) => submit(db, model, submission, submitter)),
      )
      return undefined
    },
  ),

  operation(
    'sysrun_flowvery',
    {
      fields: {
        ...decisionFields,
        unasked: commaList,
        urgent: text,
        changes: longText,
        backnodeid: text,
        backgrade: text,
        notifymeo: remark,
        // The task in `info` names them.
        version: unread,
        verytype: unread,
        msgflag: unread,
      },
      right: 'user',
      changes: 'again',
    },
    (
      { ispass, unasked, urgent, changes, backnodeid: backNode, backgrade: backGrade, notifymeo, ...values },
      context,
    ) => {
      const action = actions.get(ispass) ?? refuse('参数 ispass 无效')
      // With `||` an empty notifymemo gives way to notifymeo, the second name under which the text
      // may arrive.
      const notice = values.notifymemo || notifymeo
      return decideAll(context, values, { action, unasked, backNode, backGrade, notice }, { changes, urgent })
    },
  ),

  operation(
    'sysrun_backveryvoucher',
    { fields: { ...decisionFields, version: unread }, right: 'user', changes: 'again' },
    (values, context) => decideAll(context, values, { action: 'back' }),
  ),

  operation(
    'sysrun_saveflowcheck',
    {
      fields: {
        ...taskFields,
        percode: commaList,
        memo: remark,
        cktype: places,
        verytype: rules,
        vo: unread,
      },
      right: 'user',
      changes: 'again',
    },
    ({ version, nodeid, percode, memo, cktype, verytype }, context) => {
      // The model sent as vo is unread, so the right is checked against the model that the run
      // itself names.
      checkRun(version, context)
      const how = { place: cktype, rule: verytype, note: memo }
      return withOutside(context, (actor) =>
        addSigners(context.db, { version, node: nodeid }, percode, how, actor),
      )
    },
  ),

  operation(
    'sysrun_saveflowredirect',
    {
      fields: { ...taskFields, percode: commaList, memo: remark, veryoper: text, vo: unread },
      right: 'user',
      changes: 'again',
    },
    ({ version, nodeid, percode, memo, veryoper }, context) => {
      checkRun(version, context)
      return withOutside(context, (actor) => {
        const { db, user } = context
        const approver = veryoper || user.code
        // Without veryoper people hand over their own task. handOver is told whose task it takes,
        // so for somebody else's the check has to come first.
        if (approver !== user.code) checkHandOver(findRun(db, version), approver, context)
        handOver(db, { version, node: nodeid }, percode, memo, actor, approver)
      })
    },
  ),

  operation(
    'sysrun_flowholdup',
    { fields: taskFields, right: 'user', changes: 'once' },
    ({ version, nodeid }, context) => {
      const { db, user, now } = context
      checkRun(version, context)
      // No question goes outside here, so the actor is put together from the context instead of
      // coming from withOutside.
      holdUp(db, { version, node: nodeid }, { person: user.code, now })
    },
  ),

  operation(
    'sysrun_getapprove',
    { fields: { vo: required, version: required }, right: 'user' },
    ({ vo, version }, context) => {
      const { db } = context
      const run = allowedRun(vo, version, context)
      const steps = approvalRecords(db, run)
      const lines = newestLines(db, 'flow_log', run.id)
      const said = [...stepSentences(steps), ...(takeSaid(lines) ?? [])]
      // The lines come newest first and are answered oldest first. Since map makes a new array,
      // reverse doesn't turn `lines` itself.
      return reply({
        result: withHandOver(steps, run, context),
        result1: lines.map(({ ddate, cmemo }) => ({ ddate, cmemo })).reverse(),
        said,
      })
    },
  ),

  operation(
    'sysrun_getflowlog',
    { fields: { vo: required, version: required }, right: 'user' },
    ({ vo, version }, context) => {
      // The right is checked while the argument is worked out, before any step is read.
      const steps = approvalRecords(context.db, allowedRun(vo, version, context))
      return reply({ result: steps, said: stepSentences(steps) })
    },
  ),

  operation(
    'sysrun_gethistoryflow',
    { fields: { vo: required, key: required }, right: 'user' },
    ({ vo, key }, { db, user }) =>
      db.all(
        `select id || '' as cversion, submitted as dcommit from flow_runs
         where model = ? and record_key = ? order by id`,
        allowedRecord(vo, key, { db, user }).code,
        key,
      ),
  ),

  operation(
    'saveflowmsg',
    {
      fields: {
        veryoper: required,
        key: required,
        version: required,
        nodeid: required,
        voucherno: required,
        level: oneOf(['l', 'm', 'h']),
        msg: requiredLongText,
      },
      right: 'user',
      changes: 'once',
      plain: true,
    },
    ({ veryoper, version, nodeid, voucherno, level, msg }, context) => {
      const { db, user, now } = context
      // What arrives as voucherno is used as the model's name, not as the number of a record.
      const run = allowedRun(voucherno, version, context)
      // The field list has only seen the encoded text, so the message is decoded first and checked
      // for emptiness afterwards: one that decodes to nothing is refused.
      const memo = remark(decodeField(context, 'msg', msg), 'msg') || refuse('请输入催办说明')
      const asked = { node: nodeid, approver: veryoper, level, memo }
      // urge comes first because the message's address needs the task it returns, and a refusal
      // there leaves no message behind.
      const task = urge(db, run, asked, { person: user.code, now })
      sendMessage(db, now, {
        person: veryoper,
        title: '催办',
        body: say`${typed(user.name)}催办${titleOf(run)}：${typed(memo)}`,
        address: addressOf(run, task),
      })
    },
  ),

  operation(
    'sysrun_vouchervery',
    {
      fields: { vo: required, key: required, vtype: oneOf(['0', '1']), zolva_timstamp: text },
      right: 'user',
      changes: 'again',
    },
    ({ vo, key, vtype, zolva_timstamp: stamp }, { db, user, now }) => {
      const isAudit = vtype === '1'
      const model = allowedModel(vo, { db, user }, isAudit ? 'button_very' : 'button_unvery', key)
      if (!model.audit) refuse(say`${model.title}不需要审核`)
      // Reading the state and changing it share one transaction, so the checks below hold for the
      // record that setState writes.
      db.transaction(() => {
        const { head } = readRecord(db, model, key) ?? refuse(say`这张${model.title}已被删除`)
        // cvery is both the state and the auditor's name: filled means audited, empty means not.
        // An audit needs it empty and taking one back needs it filled.
        if (isAudit && head.cvery) refuse(say`这张${model.title}已由${typed(String(head.cvery))}审核`)
        if (!isAudit && !head.cvery) refuse(say`这张${model.title}还没有审核`)
        // Only an audit compares the record with the one that was shown; taking an audit back
        // ignores the stamp.
        if (isAudit) checkShown(db, head, stamp)
        setState(db, model, key, { cvery: isAudit ? user.name : '' })
        const text = isAudit ? '审核' : '弃审'
        noteAction(db, { model: vo, key, kind: 'flow', text, person: user.code, now })
      })
    },
  ),
]
