/*
 * Follows one model field through four starts on the same database and checks which words in a
 * saved design change with the model file. The first start notes the words, then a design with
 * five variants of the field is saved. Later starts reword the field, drop it and bring it back,
 * and wordsOn shows what the design then says.
 */
import { expect, it } from 'vitest'
import type { ControlDescriptor } from '../../common/design'
import type { DataModel, ModelField } from '../company/model'
import type { Db } from '../core/database'
import { addDataSet, designOf } from '../rights/stored-forms'
import { newFolder, saveDesign } from './company-testing'
import { slipsIn } from './slips'

const status: ModelField = {
  name: 'status',
  title: 'Status',
  type: 'text',
  choices: [
    { code: 'new', name: 'New' },
    { code: 'done', name: 'Done' },
  ],
}
/**
 * The code stays out of the written file: start sets it to undefined, which JSON.stringify omits.
 */
const loan: DataModel = {
  code: '',
  title: 'Loan',
  key: 'ccode',
  fields: [{ name: 'ccode', title: 'Number', type: 'text' }, status],
}

/** What a designer has made of the choices, each with a title of its own or the field's. */
const designed = {
  untouched: ['Status', 'new New', 'done Done'],
  'in another order': ['Status', 'done Done', 'new New'],
  'called otherwise': ['State', 'new Fresh', 'done Done'],
  'left out': ['Status', 'done Done'],
  'in the filter of a second list': ['Status', 'new New', 'done Done'],
}

/**
 * Each choice is split at its space, so "done Done" becomes value done and label Done; codes and
 * names here must be single words.
 */
const selectOf = (name: string, [title = '', ...choices]: string[]): ControlDescriptor => ({
  type: 'select',
  name,
  title,
  ...(name.includes('filter') ? { field: 'status_late_list', isfilter: true } : { field: 'status' }),
  options: {
    options: choices.map((choice) => choice.split(' ')).map(([value, label]) => ({ value, label })),
  },
})

function wordsOn(db: Db): Record<string, string[]> {
  const controls = designOf(db, 'loan')?.list as ControlDescriptor[]
  return Object.fromEntries(
    controls.map(({ name = '', title = '', options }) => [
      name,
      [
        title,
        ...(options?.options as { value: string; label: string }[]).map((one) => `${one.value} ${one.label}`),
      ],
    ]),
  )
}

it('brings in step each word that no designer has changed, also after a start without the field', async () => {
  const company = newFolder()
  const start = async (field?: ModelField) => {
    const fields = [...loan.fields.slice(0, 1), ...(field ? [field] : [])]
    company.write({ 'models/loan.json': { ...loan, code: undefined, fields } })
    return company.restart()
  }
  company.write({
    'company/people.json': [{ code: 'ada', name: 'Ada', rights: 'designer' }],
    'company/menu.json': [
      { code: 'work', name: 'Work', items: [{ code: 'l', name: 'L', page: '#/show?formid=loan' }] },
    ],
    'lists/late_list.json': { title: 'Late loans', model: 'loan' },
  })
  const first = await start(status)
  // The filter key status_late_list ends with the codes of both data sets. Only late_list leaves
  // the field status; cutting off list would leave status_late, which the model lacks.
  for (const cdscode of ['list', 'late_list'])
    addDataSet(first, { formid: 'loan', id: '', cdscode, ctype: 'datalist', clistcode: 'late_list' })
  // Must follow the first start, whose notes are what later starts compare the design with.
  saveDesign(first, 'loan', (design) => {
    design.list = Object.entries(designed).map(([name, words]) => selectOf(name, words))
  })
  first.close()

  const choices = [
    { code: 'new', name: 'New' },
    { code: 'done', name: 'Returned' },
    { code: 'late', name: 'Overdue' },
  ]
  const second = await start({ ...status, title: 'Stage', choices })
  // New choices join only where all former codes are still there, so "left out" gets no Overdue.
  // Fresh and State differ from the noted words and stay.
  expect(wordsOn(second)).toEqual({
    untouched: ['Stage', 'new New', 'done Returned', 'late Overdue'],
    'in another order': ['Stage', 'done Returned', 'new New', 'late Overdue'],
    'called otherwise': ['State', 'new Fresh', 'done Returned', 'late Overdue'],
    'left out': ['Stage', 'done Returned'],
    'in the filter of a second list': ['Stage', 'new New', 'done Returned', 'late Overdue'],
  })
  // Only "left out" is told of; the other controls have all three codes.
  expect(slipsIn(second)).toEqual([expect.stringContaining('lacks "New", "Overdue"')])
  second.close()

  ;(await start()).close()
  // The start without the field kept its noted words, so new, done and late still count as former
  // choices here.
  const last = await start({ ...status, choices: [{ code: 'late', name: 'Too late' }] })
  // Fresh outlives its code because it was reworded, and sorts behind the model's own choice.
  // "left out" loses its last choice and so takes the model's whole list.
  expect(wordsOn(last)).toEqual({
    untouched: ['Status', 'late Too late'],
    'in another order': ['Status', 'late Too late'],
    'called otherwise': ['State', 'late Too late', 'new Fresh'],
    'left out': ['Status', 'late Too late'],
    'in the filter of a second list': ['Status', 'late Too late'],
  })
  last.close()
})
