import type { ParameterDefinition } from '../../common/wire/data-set'
import { operation, rawText, record, refuse, required, text } from '../core/operation'
import { checkDesigner, checkDesignReader } from '../forms/designs'
import { parametersOf, rereadForm, storeParameter } from '../rights/stored-forms'

/** "True" and "False" are what clients of every age read. */
const spoken = (flag: unknown) => (/^(true|1)$/i.test(String(flag)) ? 'True' : 'False')

export const parameterOperations = [
  operation('vue_getformpara', { fields: { formid: text }, right: 'designer' }, ({ formid }, context) => {
    checkDesignReader(formid, context)
    return parametersOf(context.db, formid)
  }),
  operation(
    'vue_saveformpara',
    { fields: { formid: required, parainfo: record }, right: 'designer' },
    ({ formid, parainfo }, { db, user }) => {
      checkDesigner(formid, { db, user })
      const cparaname = rawText(String(parainfo.cparaname ?? ''))
      if (!cparaname) refuse('参数名称不能为空')
      const known = parametersOf(db, formid)
      // A record without an id is the parameter of that name, if there is one.
      const stored = known.find(({ id, cparaname: name }) =>
        parainfo.id ? id === parainfo.id : name === cparaname,
      )
      const twin = known.find(({ id, cparaname: name }) => name === cparaname && id !== stored?.id)
      if (twin) refuse(`参数[${cparaname}]已经存在`)
      const definition: ParameterDefinition = {
        formid,
        id: stored?.id ?? '',
        cparaname,
        cparatitle: String(parainfo.cparatitle ?? ''),
        cparatype: String(parainfo.cparatype ?? 'string'),
        cdefvalue: String(parainfo.cdefvalue ?? ''),
        ballownull: spoken(parainfo.ballownull),
      }
      storeParameter(db, definition)
      rereadForm(db, formid)
    },
  ),
  operation(
    'vue_delformpara',
    { fields: { formid: required, paraname: rawText }, right: 'designer' },
    ({ formid, paraname }, { db, user }) => {
      checkDesigner(formid, { db, user })
      const { changes } = db.run('delete from form_parameters where form = ? and name = ?', formid, paraname)
      if (!changes) refuse(`参数[${paraname.slice(0, 100)}]已不存在`)
      rereadForm(db, formid)
    },
  ),
]
