/*
 * Answers the requests a client makes around one form: its content when it opens, the fields a
 * person hides in it, and the claim on its design while somebody edits it. Opening goes through
 * the access checks first, then gathers data sets, button states, layouts and the global style
 * sheet into one reply. The hidden fields are read and replaced in hidden_fields per person and
 * form, while the claim is a row in design_edits that editing takes and committing removes. The
 * exported array also joins in the operations of the neighbouring modules.
 */
import { say, typed } from '../../common/sentence'
import type { DataSetEntry } from '../../common/wire/form'
import { companyOf } from '../company/company'
import { modelEntry, precisionsOf } from '../company/data-sets'
import { lostFieldsOf, withLostFields } from '../company/lost-fields'
import {
  commaList,
  guest,
  list,
  operation,
  refuse,
  reply,
  required,
  text,
  type User,
} from '../core/operation'
import { checkQuota, type Quota } from '../core/quota'
import { mayUse } from '../core/rights'
import { mayPress } from '../rights/button-rights'
import { allowedForm, checkServed, goesOn, opensRecords, type Caller } from '../rights/forms'
import { guestFields } from '../rights/guest-fields'
import { withEntries } from '../form-words/field-inputs'
import { namesFromForms, withWrittenWords } from '../form-words/shown-fields'
import { withTitles } from '../form-words/titles'
import type { Form } from '../rights/stored-forms'
import { actionOperations } from './actions'
import { cssOperations, globalCss } from './global-css'
import { designOperations } from './designs'
import { draftOperations } from './drafts'
import { filterOperations } from './filters'
import { layoutOperations, layoutsOf } from './layouts'
import { portalPartOperations } from './portal-parts'
import { recordOperations } from './records'
import { userComponentOperations } from './user-components'

/**
 * Turns words into button names: "add copy" gives button_add and button_copy.
 */
const buttonsNamed = (names: string) => names.split(' ').map((name) => `button_${name}`)

/** Buttons that lead beyond the record that is open. */
const leadingOn = buttonsNamed('add copy import first prev next last')
/** Those that begin its approval, or take it out of that. */
const ofApproval = buttonsNamed('del commit uncommit very unvery')

/**
 * Counted per save for one form, before duplicates are dropped.
 */
export const mostHidden = 1000

/** On all forms together. */
export const allHidden: Quota = {
  title: say`您隐藏的字段`,
  column: 'field',
  most: 10_000,
  megabytes: 5,
  advice: say`请在不用的表单中恢复显示`,
}

/**
 * Tells only of buttons about which something was decided; a name missing from the result has no
 * restriction from here. "1" means allowed and "0" closed.
 */
function buttonsOf(form: Form, { db, user }: Caller<User | undefined>): { cbtnid: string; bauth: string }[] {
  const restricted = new Set([...Object.keys(form.buttonRights), ...form.guardedButtons.keys()])
  const allowed = new Map([...restricted].map((name) => [name, mayPress(form, name, db, user)]))
  // Runs after the rights are filled in, so a closed button overrides a right that mayPress
  // granted. Somebody with the form's right for whom goesOn holds keeps the approval buttons and
  // loses only those leading to other records. Without a signed-in user this step is skipped.
  if (user && !opensRecords(form, { db, user })) {
    const closed =
      mayUse(user, form.rights) && goesOn(form, { db, user }) ? leadingOn : [...leadingOn, ...ofApproval]
    for (const name of closed) allowed.set(name, false)
  }
  return [...allowed].map(([cbtnid, isAllowed]) => ({ cbtnid, bauth: isAllowed ? '1' : '0' }))
}

/** Lists also tell what the forms of their records call the codes in them, and where there is one alone. */
async function withNames(entry: DataSetEntry, page: string, caller: Caller): Promise<DataSetEntry> {
  const { lists, refers } = companyOf(caller.db)
  const { DataType, TargetCode, ReferType } = entry
  const source =
    DataType === 'datalist'
      ? lists.get(String(TargetCode))
      : DataType === 'refer'
        ? refers.get(String(ReferType))
        : undefined
  // Data models end here, as do lists and refers whose code the company doesn't know: their entry
  // goes out unchanged.
  if (!source) return entry
  // The fields are narrowed before names and entries are worked out, so what follows for a caller
  // without a code draws on the guest fields only.
  const readable = caller.user.code ? source : { ...source, fields: guestFields(caller.db, source) }
  const names = await namesFromForms(caller, readable, page)
  const fields = [...withEntries(caller.db, readable, page).fields.values()]
  // Compares with false itself, so a field for which isSeveral is undefined isn't reported as
  // single.
  const single = fields.flatMap(({ name, isSeveral }) => (isSeveral === false ? name : []))
  const secret = fields.flatMap(({ name, isSecret }) => (isSecret ? name : []))
  const times = fields.flatMap(({ name, datePattern }) => (datePattern ? [[name, datePattern] as const] : []))
  // Empty findings add no key: spreading the 0 of an empty length adds nothing to the object.
  return {
    ...entry,
    ...(Object.keys(names).length && { names }),
    ...(times.length && { times: Object.fromEntries(times) }),
    ...(single.length && { single }),
    ...(secret.length && { secret }),
  }
}

export const formOperations = [
  ...actionOperations,
  ...cssOperations,
  ...designOperations,
  ...draftOperations,
  ...filterOperations,
  ...layoutOperations,
  ...portalPartOperations,
  ...recordOperations,
  ...userComponentOperations,

  operation(
    'sysrun_formdata',
    // Clients name the grids in "gkeys": other servers know no form of a layout.
    { fields: { formid: required, gkeys: commaList, srvtype: text }, right: 'open' },
    async ({ formid }, { db, user }) => {
      const form = allowedForm(formid, { db, user })
      checkServed(form, { db, user })
      const model = companyOf(db).models.get(form.models[0] ?? '')
      // Holds finished entries and promises side by side; Promise.all below takes both and keeps
      // the order of the form's data sets. Keys from modelEntry win over those of the entry.
      // Without a model, a datamodel entry passes through withNames unchanged.
      const dataSets = form.dataSets.map((entry) =>
        model && entry.DataType === 'datamodel'
          ? {
              ...entry,
              ...modelEntry(withTitles(db, withWrittenWords(db, withLostFields(db, model), formid), formid)),
            }
          : withNames(entry, formid, { db, user: user ?? guest }),
      )
      return reply({
        result: JSON.stringify(await Promise.all(dataSets)),
        result1: buttonsOf(form, { db, user }),
        result2: await layoutsOf(db, user?.code ?? '', form),
        result3: globalCss(db),
        result4: precisionsOf(companyOf(db), form.models),
        savesonce: true,
        ...(model && { lostfields: lostFieldsOf(db, model) }),
      })
    },
  ),

  operation(
    'sysrun_getheadhiddenfield',
    { fields: { formid: required, gridname: text }, right: 'user' },
    ({ formid }, { db, user }) => {
      const found = db.list(
        'select field from hidden_fields where person = ? and form = ?',
        user.code,
        formid,
      )
      // Rows "a" and "b" become { a: true, b: true }; with nothing hidden the answer is an empty
      // object.
      return Object.fromEntries(found.map((field) => [field, true]))
    },
  ),

  operation(
    'sysrun_saveheadhiddenfield',
    { fields: { formid: required, data: list }, right: 'user', changes: 'again' },
    ({ formid, data }, { db, user }) => {
      if (data.length > mostHidden) refuse(say`最多隐藏 ${mostHidden} 个字段`)
      const fields = data.map((field) => text(String(field), 'data'))
      // The rows of this form are left out of the count because the save replaces them, so saving
      // the same fields again doesn't count them twice. An empty list skips the quota, so showing
      // everything again can't be refused by it.
      if (fields.length)
        checkQuota(db, allHidden, fields.join(''), {
          text: 'hidden_fields where person = ? and form <> ?',
          values: [user.code, formid],
        })
      // The list sent replaces the stored one as a whole, so a field left out is shown again. The
      // Set keeps a repeated name to one row: a, b, a stores two.
      db.transaction(() => {
        db.run('delete from hidden_fields where person = ? and form = ?', user.code, formid)
        for (const field of new Set(fields)) {
          db.run('insert into hidden_fields (person, form, field) values (?, ?, ?)', user.code, formid, field)
        }
      })
    },
  ),

  // Which fields a form shows: clients say it for installations that keep a register of them.
  operation('savetemp', { fields: { data: list }, right: 'user' }, () => undefined),

  // These two do the same each time: whoever presses again hears who edits the form now.
  operation(
    'sysrun_editform',
    { fields: { formid: required }, right: 'designer', changesUnnamed: true },
    ({ formid }, { db, user }) => {
      if (!mayUse(user, allowedForm(formid, { db, user }).rights)) refuse('没有使用这张表单的权限')
      // The update on conflict changes nothing, but makes "returning" yield the row that is
      // already there, which "do nothing" would not. If A holds the form and B asks, B's insert
      // conflicts, A comes back as person, and B is refused with A's name.
      const { person, name } = db.one<{ person: string; name: string }>(
        `insert into design_edits (form, person) values (?, ?) on conflict do update set person = person
       returning person, (select name from people where code = person) as name`,
        formid,
        user.code,
      ) ?? { person: user.code, name: user.name }
      if (person !== user.code) refuse(say`${typed(name)}正在编辑这张表单`)
    },
  ),

  operation(
    'sysrun_commitform',
    { fields: { formid: required }, right: 'designer', changesUnnamed: true },
    ({ formid }, { db, user }) => {
      // Deletes only the caller's own claim. With no row deleted, either nobody holds the form,
      // which passes, so repeating the call is harmless, or somebody else does, which is refused.
      const { changes } = db.run('delete from design_edits where form = ? and person = ?', formid, user.code)
      const isHeld = !changes && db.has('select 1 from design_edits where form = ?', formid)
      if (isHeld) refuse('这张表单不在你的编辑中')
    },
  ),
]
