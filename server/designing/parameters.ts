/*
 * Lists, saves and deletes the parameters of a form, each kept as a row whose definition is JSON.
 * Every operation first checks the user's access to the form, then works on what parametersOf
 * finds for it. The stamp given out on reading comes back with a change and is held against the
 * row. A save that changes the name also carries the new one into the form's data sets, and both
 * kinds of change end with noteDesigner.
 */
import { randomUUID } from 'node:crypto'
import { say, typed } from '../../common/sentence'
import type { ParameterDefinition } from '../../common/wire/data-set'
import { making } from '../core/made-once'
import { operation, rawText, record, refuse, reply, required, text } from '../core/operation'
import { checkSeen, saveShared, stampOf, type SharedRow } from '../core/stamps'
import { checkDesigner, checkDesignReader, noteDesigner } from '../forms/designs'
import { parametersOf } from '../rights/stored-forms'
import { followParameter } from './renames'

const parameterRow = (id: string): SharedRow => ({ table: 'form_parameters', key: { id } })

/** "True" and "False" are what clients of every age read. */
const spoken = (flag: unknown) => (/^(true|1)$/i.test(String(flag)) ? 'True' : 'False')

export const parameterOperations = [
  operation('vue_getformpara', { fields: { formid: text }, right: 'designer' }, ({ formid }, context) => {
    checkDesignReader(formid, context)
    const { db } = context
    // The stamp goes out with each parameter so that a later save or delete can send it back.
    return parametersOf(db, formid).map((parameter) => ({
      ...parameter,
      stamp: stampOf(db, parameterRow(parameter.id ?? '')),
    }))
  }),
  operation(
    'vue_saveformpara',
    {
      fields: { formid: required, parainfo: record, ...making },
      right: 'designer',
      changes: 'again',
    },
    ({ formid, parainfo, ...tries }, { db, user, now }) => {
      checkDesigner(formid, { db, user })
      const cparaname = rawText(String(parainfo.cparaname ?? ''))
      if (!cparaname) refuse('参数名称不能为空')
      const known = parametersOf(db, formid)
      // With a newid, a repeated call finds the row that its first run stored under that id. A
      // name that another parameter has is then refused below instead of overwriting that one.
      const sentId = parainfo.id || tries.newid
      // A record without an id is the parameter of that name, if there is one.
      const stored = known.find(({ id, cparaname: name }) => (sentId ? id === sentId : name === cparaname))
      const twin = known.find(({ id, cparaname: name }) => name === cparaname && id !== stored?.id)
      if (twin) refuse(say`参数[${typed(cparaname)}]已经存在`)
      // An id in parainfo that this form doesn't know is not taken over: the new row gets newid,
      // or else a random id.
      const id = stored?.id ?? (tries.newid || randomUUID())
      const definition: ParameterDefinition = {
        formid,
        id,
        cparaname,
        cparatitle: String(parainfo.cparatitle ?? ''),
        cparatype: String(parainfo.cparatype ?? 'string'),
        cdefvalue: String(parainfo.cdefvalue ?? ''),
        ballownull: spoken(parainfo.ballownull),
      }
      const columns = { form: formid, name: cparaname, definition: JSON.stringify(definition) }
      const sent = { stamp: String(parainfo.stamp ?? ''), ...tries }
      // The new name and the limits that ask for it change together or not at all.
      const stamp = db.transaction(() => {
        const next = saveShared(parameterRow(id), columns, sent, { db, user, now })
        // The name is read back from the stored row, so the limits follow what the row holds after
        // the save, not what was sent.
        const name = parametersOf(db, formid).find((one) => one.id === id)?.cparaname
        if (stored && name && name !== stored.cparaname)
          followParameter(formid, stored.cparaname, name, { db, user, now })
        return next
      })
      noteDesigner(formid, { db, user, now })
      return reply({ stamp })
    },
  ),
  operation(
    'vue_delformpara',
    {
      fields: { formid: required, paraname: rawText, stamp: text },
      right: 'designer',
      changes: 'again',
    },
    ({ formid, paraname, stamp }, { db, user, now }) => {
      checkDesigner(formid, { db, user })
      const { id = '' } = parametersOf(db, formid).find(({ cparaname }) => cparaname === paraname) ?? {}
      // The stamp is compared before the row goes, so a refusal leaves it in place.
      checkSeen(db, parameterRow(id), stamp)
      // Deleting by id leaves parameters of the same name in other forms alone.
      db.run('delete from form_parameters where id = ?', id)
      noteDesigner(formid, { db, user, now })
    },
  ),
]
