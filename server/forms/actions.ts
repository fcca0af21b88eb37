/*
 * Runs server code that the company of the database has registered: actions by their code, under
 * three operation names, and methods by class and method name. Each call looks its target up
 * afresh, and an unknown one is refused before anything runs.
 */
import { companyOf } from '../company/company'
import { operation, rawText, refuseUnknown, required, text } from '../core/operation'
import type { CallContext } from '../core/operation'
import { checkAccess, opensFormOf } from '../rights/access'

function runAction(code: string, context: CallContext): unknown {
  const action = companyOf(context.db).actions.get(code) ?? refuseUnknown('服务器动作', code)
  // An action marked for tasks skips the rights check for whoever may open the form that its
  // rights name. Rights given as plain text name no form, so `checkAccess` decides.
  if (!action.forTasks || !opensFormOf(action.rights, context)) checkAccess(action.rights, context)
  return action.run(context.rest, context)
}

export const actionOperations = [
  ...['execrespone', 'execrespone1'].map((name) =>
    operation(
      name,
      { fields: { rescode: required }, right: 'user', takesRest: true, changes: 'once' },
      ({ rescode }, context) => runAction(rescode, context),
    ),
  ),
  operation(
    'docompute',
    { fields: { code: required }, right: 'user', plain: true, takesRest: true, changes: 'once' },
    ({ code }, context) => runAction(code, context),
  ),
  operation(
    'exreflection',
    {
      fields: { assembly: text, classname: required, method: required, para: rawText },
      right: 'designer',
      changes: 'once',
    },
    ({ classname, method, para }, { db }) => {
      const found =
        companyOf(db).methods.get(`${classname}.${method}`) ??
        refuseUnknown('服务器方法', `${classname}.${method}`)
      return found.run(para)
    },
  ),
]
