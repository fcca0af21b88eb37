import { operation } from '../core/operation'
import { methods } from '../demo/actions'

/** What formulas can call on the server. */
export const formulaOperations = [
  operation('sysrun_formula', { right: 'user' }, () =>
    [...methods].map(([cfxcode, { title, parameters, description }]) => ({
      cfxcode,
      cfxname: title,
      parainfo: parameters,
      des: description,
    })),
  ),
]
