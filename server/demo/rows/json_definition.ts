import type { StartRow } from '../../company/company'
import { definitionOf } from '../../setup/json-definitions'
import { demoFolder } from '../files'

/** The queries of the demo company, each from a file of its own. */
export function rows(): StartRow[] {
  return demoFolder.filesIn('datasources').map((file) => {
    const ccode = file.replace(/^datasources\/|\.json$/g, '')
    const { title, rights, params, sql } = definitionOf(demoFolder, ccode)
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
