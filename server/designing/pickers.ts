/*
 * Answers pick lists of data models, lists, references and forms that show a reference, one page
 * at a time. Each operation is made from a name, a default page size and a function that turns
 * company or form data into entries; the shared part then filters them, cuts out the page and
 * sends it as JSON text. Entries are built anew on each call.
 */
import type { PickListName } from '../../common/operations/designing'
import { companyOf } from '../company/company'
import { count } from '../core/fields'
import { operation, text, type Operation } from '../core/operation'
import type { Db } from '../core/database'
import { formsOf } from '../rights/stored-forms'

type Entry = Record<string, string | object>

/** Answers a page of what designers can pick; the filter is looked for in every column. */
function picker(
  name: PickListName,
  defaultSize: number,
  entriesOf: (db: Db, type: string) => Entry[],
): Operation {
  return operation(
    name,
    { fields: { psize: count, pnum: count, filter: text, type: text }, right: 'designer' },
    ({ psize, pnum, filter, type }, { db }) => {
      const wanted = filter.toLowerCase()
      // Values that aren't strings, such as a reference's list of fields, are not searched. An
      // empty filter is found in any string, so it drops nothing that has one.
      const found = entriesOf(db, type).filter((entry) =>
        Object.values(entry).some(
          (value) => typeof value === 'string' && value.toLowerCase().includes(wanted),
        ),
      )
      const size = psize || defaultSize
      // Pages count from 1, and 0 or no number means the first: page 3 of size 20 starts at 40 and
      // holds entries 40 to 59.
      const start = (Math.max(pnum ?? 1, 1) - 1) * size
      // PageCount is the number of entries found, not of pages: 45 matches give 45 at any size.
      return JSON.stringify({ Items: found.slice(start, start + size), PageCount: found.length })
    },
  )
}

export const pickerOperations = [
  picker('sysrun_getdmlist', 20, (db) =>
    [...companyOf(db).models.values()].map(({ code, title }) => ({ ccode: code, ctitle: title })),
  ),
  picker('sysrun_getdatalistlist', 100, (db) =>
    [...companyOf(db).lists.values()].map(({ name, title }) => ({ clistcode: name, ctitle: title })),
  ),
  // One that is asked for by its `type` tells its fields too.
  picker('sysrun_getreferlist', 100, (db, type) =>
    [...companyOf(db).refers.values()]
      .filter(({ name }) => !type || name === type)
      .map(({ name, title, fields }) => ({
        crefertype: name,
        ctypename: title,
        ...(type && {
          fields: [...fields.values()].map((field) => ({ name: field.name, title: field.title })),
        }),
      })),
  ),
  // Forms that show a reference.
  picker('sysrun_getreferformlist', 100, (db) =>
    [...formsOf(db).values()].flatMap(({ id, title, definitions }) => {
      const refer = definitions.find(({ ctype }) => ctype === 'refer')
      const isRecord = definitions.some(({ ctype }) => ctype === 'datamodel')
      // A form that also has a data model is left out, and of several references the first counts.
      return refer && !isRecord ? [{ formid: id, title, reftype: refer.crefertype ?? '' }] : []
    }),
  ),
]
