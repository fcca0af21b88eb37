import type { DemoRow } from '../../fill-table'
import { definitionCodes, definitionOf } from '../../json-definitions'

/** The queries of the demo company, each from a file of its own. */
export function rows(): DemoRow[] {
  return definitionCodes.map((ccode) => {
    const { title, rights, params, sql } = definitionOf(ccode)
    return {
      keyid: ccode,
      ccode,
      ctitle: title,
      csql: sql,
      cparams: params,
      crights: typeof rights === 'string' ? rights : '',
      cform: typeof rights === 'object' ? rights.form : '',
    }
  })
}
