/*
 * Checks that a restart empties the names saved in a list's column when forms give each of them
 * for its code, and keeps them all when one is unknown to the forms. Each round starts the
 * company, stores two forms, saves names into the column, starts again and reads the column.
 */
import { expect, it } from 'vitest'
import { walkControls, type GridColumn } from '../../common/design'
import type { Db } from '../core/database'
import { newFolder, saveDesign } from './company-testing'
import { storeFormFile } from './form-files'

/**
 * Codes count from 1: select('Dig', 'Fill') offers 1 Dig and 2 Fill.
 */
const select = (...names: string[]) => ({
  type: 'select',
  field: 'kind',
  options: { options: names.map((label, at) => ({ value: String(at + 1), label })) },
})

it('takes the names out of saved lists that forms had for their codes, and leaves what a designer wrote', async () => {
  const { write, restart } = newFolder()
  write({
    'models/job.json': {
      ...{ title: 'Job', key: 'code' },
      fields: ['code', 'kind', 'place'].map((name) => ({ name, title: name, type: 'text' })),
    },
    'lists/jobs.json': { title: 'Jobs', model: 'job' },
    'company/menu.json': [
      { code: '1001', name: 'Work', items: [{ code: 'jobs', name: 'Jobs', page: '#/show?formid=jobs' }] },
    ],
    'company/people.json': [{ code: 'ada', name: 'Ada', rights: 'user,designer' }],
  })
  // Reads the column through a save, so even a plain look raises the form's stamp. The change runs
  // first, so what returns is the column after it.
  const columnIn = (db: Db, change?: (column: GridColumn) => void) => {
    let found: unknown
    saveDesign(db, 'jobs', ({ list }) => {
      const columns = [...walkControls(list)].flatMap(({ cols = [] }) => cols)
      for (const column of columns.filter(({ field }) => field === 'kind')) {
        change?.(column)
        found = column.enumarr
      }
    })
    return found
  }
  /** What a later start leaves of the names that stood in a list. */
  async function left(names: string[]) {
    const db = await restart()
    const datasets = [{ kind: 'datamodel', code: 'job', model: 'job' }] as const
    for (const [id, control] of Object.entries({
      dig: select('Dig', 'Fill'),
      lift: select('Lift', 'Fill', 'Load'),
    }))
      storeFormFile(db, id, { title: id, datasets: [...datasets], design: { form: {}, list: [control] } })
    const enumarr = names.map((name, at) => ({ code: String(at + 1), name }))
    columnIn(db, (column) => (column.enumarr = enumarr))
    // The next restart then finds no note under this path.
    db.run("delete from taken_files where path = 'names in lists'")
    return (columnIn(await restart()) as { name: string }[]).map(({ name }) => name)
  }
  expect(await left(['Dig', 'Fill'])).toEqual([])
  // No form says Filling for code 2, so Dig stays too.
  expect(await left(['Dig', 'Filling'])).toEqual(['Dig', 'Filling'])
})
