import { randomUUID } from 'node:crypto'
import { isOn, walkStored, type FormSettings } from '../../common/design'
import { parseRecord } from '../../common/record-text'
import { say, typed } from '../../common/sentence'
import type { DesignReply } from '../../common/wire/stored-design'
import type { Db } from '../core/database'
import {
  flag,
  operation,
  parseSent,
  rawText,
  refuse,
  reply,
  required,
  text,
  type CallContext,
  type User,
} from '../core/operation'
import { mayUse } from '../core/rights'
import { timeOf } from '../core/dates'
import { madeOnce, making } from '../core/made-once'
import { personName } from '../core/person-name'
import { noticeOf, oneAfterAnother } from '../core/said'
import { saveShared, stamped, type SentSave } from '../core/stamps'
import { copyGrants, followButtons } from '../rights/button-rights'
import { findForm, goesOn, type Caller } from '../rights/forms'
import {
  addDataSet,
  addParameter,
  dataSetsInUse,
  formsOf,
  parametersOf,
  rereadForm,
  type Form,
} from '../rights/stored-forms'
import { followGrids } from './kept-for-grids'
import { namePart, partTitle } from './portal-parts'
import { saveNotices } from './save-notices'

/** Designs carry pasted pictures and the results of test runs. */
export const designLimit = 30 * 1024 * 1024

type Saver = Pick<CallContext, 'db' | 'user' | 'now'>

interface StoredDesign {
  design: string
  button_states: string
  stamp: number
  kind: string
}

const readStored = (db: Db, id: string) =>
  db.one<StoredDesign>('select design, button_states, stamp, kind from forms where id = ?', id)

/** The name of somebody else who works on the form. */
function holderOf(form: string, { db, user }: Caller): string | undefined {
  const holder = db.value('select person from design_edits where form = ?', form)
  return holder && holder !== user.code ? personName(db, holder) : undefined
}

/** Designers see the forms that they may open, and new ones. */
export function checkDesignReader(form: string, { db, user }: Caller): void {
  if (!mayUse(user, formsOf(db).get(form)?.rights ?? 'user')) refuse('没有使用这张表单的权限')
}

/** They change them while nobody else holds them. */
export function checkDesigner(form: string, caller: Caller): void {
  checkDesignReader(form, caller)
  const holder = holderOf(form, caller)
  if (holder) refuse(say`${typed(holder)}正在编辑这张表单，不能保存。您的修改还在本页`, { holder })
}

/** After a designer has changed a data set or a parameter: the form is theirs now, as after a save, and follows no file. */
export function noteDesigner(form: string, { db, user, now }: Saver): void {
  db.run("update forms set saver = ?, saved = ? where id = ? and saver = ''", user.code, timeOf(now), form)
  rereadForm(db, form)
}

/** More than a page can show. What the server has to know of a design is read in one go. */
export const mostControls = 5000

/** A design is a record with a list of controls; anything else would open as a broken form. */
async function readDesign(
  content: string,
): Promise<{ title: string; isSuspended: boolean; list: unknown[] }> {
  const design = (await parseSent(content)) as
    { list?: unknown; form?: FormSettings | null } | null | undefined
  if (!Array.isArray(design?.list)) return refuse('窗体格式无效，没有保存')
  if (Array.from(walkStored(design.list)).length > mostControls)
    refuse(say`没有保存：窗体最多 ${mostControls} 个控件，请分成几个窗体`)
  const { form, list } = design
  return { title: String(form?.title ?? ''), isSuspended: isOn(form?.stopuse), list }
}

/** The design under another title; everything else stays as it is. */
function withTitle(content: string, title: string): string {
  if (!content) return ''
  const design = parseRecord<{ form?: object }>(content)
  return JSON.stringify({ ...design, form: { ...design.form, title } })
}

const isNoDesigner = (user: User | undefined) => user !== undefined && !mayUse(user, 'designer')

/** What designers alone are told of a stored design. */
function forDesigners(
  form: string,
  { stamp = 0, kind }: Partial<StoredDesign>,
  { db, user }: Pick<CallContext<User | undefined>, 'db' | 'user'>,
): Pick<DesignReply, 'stamp' | 'kind' | 'holder'> {
  if (!user || !mayUse(user, 'designer')) return {}
  return { stamp: String(stamp), ...(kind && { kind }), holder: holderOf(form, { db, user }) ?? '' }
}

/** Whoever filled in a record without a model would learn it from the save. */
function checkModel({ models, definitions }: Form): void {
  if (!models.length && definitions.some(({ ctype, cvoucherno }) => ctype === 'datamodel' && cvoucherno))
    refuse('这张表单的数据模型已不存在，请联系表单的设计人员')
}

interface NewDesign {
  id: string
  kind: string
  title: string
  suspended: boolean
  design: string
  /** The controls of the design. */
  list: unknown[]
  states: string
}

/** Stores what a designer has sent, and gives its stamp. What an id stands for is settled by the first save. */
function storeDesign(
  { id, kind, title, suspended, design, list, states }: NewDesign,
  sent: SentSave,
  context: Saver,
): string {
  const { db } = context
  checkDesigner(id, context)
  const stored = readStored(db, id)
  if (stored && stored.kind !== kind) refuse('该编号属于另一类设计，没有保存')
  const columns = { kind, title, suspended: Number(suspended), design, button_states: states }
  return db.transaction(() => {
    const next = saveShared({ table: 'forms', key: { id } }, columns, sent, context)
    // A try that was held up on its way stores nothing.
    if (stored && readStored(db, id)?.design === design) {
      followGrids(db, id, stored.design, { list })
      followButtons(db, id, stored.design, { list })
    }
    return next
  })
}

/** The form as it is stored, under a new id. */
function copyForm(form: string, title: string, { db, user, now }: Saver): string {
  const { design } = readStored(db, form) ?? refuse('窗体还没有保存，不能拷贝')
  const copy = randomUUID()
  db.transaction(() => {
    db.run(
      `insert into forms (id, kind, title, rights, button_rights, filters, suspended, design, button_states,
         stamp, saved, saver)
       select ?, kind, ?, rights, button_rights, filters, suspended, ?, button_states, 1, ?, ?
       from forms where id = ?`,
      copy,
      title,
      withTitle(design, title),
      timeOf(now),
      user.code,
      form,
    )
    for (const definition of dataSetsInUse(db, form).definitions)
      addDataSet(db, { ...definition, formid: copy })
    for (const definition of parametersOf(db, form)) addParameter(db, { ...definition, formid: copy })
    copyGrants(db, form, copy)
  })
  return copy
}

function renameForm(form: string, title: string, { db, user, now }: Saver): string {
  checkDesigner(form, { db, user })
  db.run(
    'update forms set title = ?, design = ?, stamp = stamp + 1, saved = ?, saver = ? where id = ?',
    title,
    withTitle(readStored(db, form)?.design ?? '', title),
    timeOf(now),
    user.code,
    form,
  )
  return form
}

export const designOperations = [
  // See `common/wire/stamp.ts` for how two designers get along.
  operation(
    'vue_getdesignmodel',
    { fields: { formid: text, design: text, cache: text }, right: 'open' },
    ({ formid, cache }, { db, user }) => {
      const form = findForm(formid, { db, user })
      // Designers' pages alone ask past the cache.
      if (form === 'forbidden' || (cache && isNoDesigner(user))) return 'forbidden'
      const stored: Partial<StoredDesign> = (form && readStored(db, formid)) ?? {}
      // Designers still open it, to take the model out.
      if (form && !cache && stored.kind === 'form') checkModel(form)
      const { design = '', button_states = '' } = stored
      const result = { formcontrols: design, btnstatus: button_states }
      return reply({
        result,
        ...forDesigners(formid, stored, { db, user }),
        result1: parametersOf(db, formid),
        ...(form && goesOn(form, { db, user }) && { goeson: true }),
      })
    },
  ),

  operation(
    'vue_getdesignmodelpart',
    { fields: { formid: text, design: text }, right: 'open' },
    ({ formid, design: asDesigner }, { db, user }) => {
      const part = findForm(formid, { db, user })
      if (part === 'forbidden' || (asDesigner && isNoDesigner(user))) return 'forbidden'
      const stored: Partial<StoredDesign> = (part && readStored(db, formid)) ?? {}
      return reply({
        result: stored.design ?? '',
        ...forDesigners(formid, stored, { db, user }),
        result1: parametersOf(db, formid),
      })
    },
  ),

  operation(
    'vue_savedesignmodel',
    {
      fields: {
        formid: required,
        formtype: text,
        state: flag,
        formctl: rawText,
        btnstatus: rawText,
        ...stamped,
      },
      right: 'designer',
      changes: 'again',
      bodyLimit: designLimit,
    },
    async ({ formid, formtype, state, formctl, btnstatus, ...sent }, { db, user, now }) => {
      const { title, isSuspended, list } = await readDesign(formctl)
      if (btnstatus && !Array.isArray(await parseSent(btnstatus))) refuse('按钮状态机格式无效，没有保存')
      const { unused } = dataSetsInUse(db, formid)
      if (unused.length)
        refuse(
          say`只能存在一个数据模型，没有保存。请先在“数据集管理”中删除：${unused.map(({ cdscode }) => cdscode)}`,
        )
      const kind = formtype || 'form'
      const tellNotices = saveNotices({ db, user }, formid, kind)
      const next = storeDesign(
        {
          id: formid,
          kind,
          title,
          suspended: state || isSuspended,
          design: formctl,
          list,
          states: btnstatus,
        },
        sent,
        { db, user, now },
      )
      rereadForm(db, formid)
      return reply({ stamp: next, ...noticeOf(oneAfterAnother(await tellNotices())) })
    },
  ),

  operation(
    'vue_savedesignmodelpart',
    {
      fields: { formid: required, formctl: rawText, ...stamped },
      right: 'designer',
      changes: 'again',
      bodyLimit: designLimit,
    },
    async ({ formid, formctl, ...sent }, { db, user, now }) => {
      const { title: given, list } = await readDesign(formctl)
      const title = partTitle(db, formid) ?? (given || '未命名部件')
      const tellNotices = saveNotices({ db, user }, formid, 'part')
      const part = { id: formid, kind: 'part', title, suspended: false, design: formctl, list, states: '[]' }
      const next = db.transaction(() => {
        namePart(db, formid, title)
        return storeDesign(part, sent, { db, user, now })
      })
      rereadForm(db, formid)
      return reply({ stamp: next, ...noticeOf(oneAfterAnother(await tellNotices())) })
    },
  ),

  operation(
    'sysrun_copyform',
    {
      fields: { formid: required, newformname: required, ...making },
      right: 'designer',
      changes: 'once',
    },
    ({ formid, newformname, ...tries }, context) => {
      checkDesignReader(formid, context)
      const copy = madeOnce(tries, context, (made) =>
        made && readStored(context.db, made)
          ? renameForm(made, newformname, context)
          : copyForm(formid, newformname, context),
      )
      rereadForm(context.db, copy)
      return copy
    },
  ),
]
