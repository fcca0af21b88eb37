import { companyOf } from '../company/company'
import { operation } from '../core/operation'

/** What formulas can call on the server. */
export const formulaOperations = [
  operation('sysrun_formula', { right: 'user' }, (_, { db }) =>
    [...companyOf(db).methods].map(([cfxcode, { title, parameters, description }]) => ({
      cfxcode,
      cfxname: title,
      parainfo: parameters,
      des: description,
    })),
  ),
]
