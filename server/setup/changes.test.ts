/** What a company changes in its files from one start to the next, what the start says to it, and what pages show then. */
import { expect, it } from 'vitest'
import type { Tile } from '../../common/wire/frame'
import { findModel } from '../company/company'
import type { DataModel, ModelField } from '../company/model'
import type { SourceFile } from '../company/source'
import type { Db } from '../core/database'
import { nextNumber } from '../records/numbers'
import { oddFolder, saveDesign, type TestFolder } from './company-testing'
import { slipsIn } from './slips'

interface Change {
  name: string
  /** What people and designers have done since the first start. */
  meanwhile?(db: Db): void
  /** What becomes of the files. */
  files(company: TestFolder): void
  /** Something of each line that the start says; nothing else is said. */
  says: string[]
  then?(db: Db): void
}

const trip = 'models/trip.json'
const numberIn = (db: Db, code: string) =>
  nextNumber(db, findModel(db, code), { prefix: 'T-', digits: 3 }, '2026-12-31')

/** Data that no page shows any more. */
const lostData: Change[] = [
  {
    name: 'a field that holds something gets another name',
    meanwhile(db) {
      db.run("update vo_trip set size = 'wide'")
      saveDesign(db, 'trip')
    },
    files({ edit }) {
      edit<DataModel>(trip, ({ fields }) => {
        for (const field of fields) if (field.name === 'size') field.name = 'width'
      })
    },
    says: ['has no field "size" any more', '"Trip with cards" asks for "size"', '"Trips" asks for "size"'],
  },
  {
    name: 'rows lose a field and a whole body',
    files({ edit }) {
      edit<DataModel>(trip, (model) => {
        const [steps] = model.bodies ?? []
        if (steps) model.bodies = [{ ...steps, fields: steps.fields.filter(({ name }) => name !== 'what') }]
      })
    },
    says: [
      'has no field "steps.what" any more',
      'has no body "costs" any more, in which people have entered 1 row',
    ],
  },
  {
    name: 'a model gets another name',
    meanwhile(db) {
      expect(numberIn(db, 'trip')).toBe('T-202612001')
    },
    files({ edit, remove, write }) {
      edit<DataModel>(trip, (model) => {
        const bodies = model.bodies?.map((body) => ({ ...body, name: `tour_${body.name}` }))
        write({ 'models/tour.json': { ...model, bodies } })
      })
      remove(trip)
      edit<SourceFile>('lists/trip_list.json', (list) => {
        list.model = 'tour'
      })
    },
    says: [
      'models/trip.json is gone, but still asked for by the form "Trip with cards" ("Trip with cards" in company/menu.json)',
      'no models/trip.json any more, but 2 records',
    ],
    then(db) {
      expect(numberIn(db, 'tour')).toBe('T-202612002')
    },
  },
  {
    name: 'a list goes, and its entries in the menus stay',
    files({ edit, remove }) {
      remove('lists/trip_list.json')
      edit<Tile[]>('company/mobile-menu.json', (groups) => {
        for (const tile of groups.flatMap(({ children = [] }) => children))
          tile.url = '/zolva/go.htm#/show?from=phone&formid=trip_list'
      })
    },
    says: [
      'lists/trip_list.json is gone, but still asked for by "All trips" in company/menu.json and "All trips" in company/mobile-menu.json',
    ],
  },
]

/** Pages that a designer has saved, and what the files say since. */
const designs: Change[] = []

/** People, companies and languages. */
const staff: Change[] = []

it.each([...lostData, ...designs, ...staff])('$name', async ({ meanwhile, files, says, then }) => {
  const company = oddFolder()
  const first = await company.restart()
  expect(slipsIn(first)).toEqual([])
  meanwhile?.(first)
  first.close()
  // Stored since the first start; they would name what the models have lost.
  company.remove('rows')
  files(company)
  const db = await company.restart()
  expect(slipsIn(db)).toEqual(says.map((part) => expect.stringContaining(part) as string))
  then?.(db)
  db.close()
})

it.each<[text: string, type: ModelField['type'], fault?: string]>([
  [
    'wide',
    'date',
    '"size" in models/trip.json was a text, and must be a day such as "2027-01-31", not "wide"',
  ],
  ['2026-02-30', 'date', '"2026-02-30"'],
  ['2026-03-02 10:00:00', 'date', '"2026-03-02 10:00:00"'],
  ['2026-03-02', 'date'],
  ['2026-03-02', 'datetime', '"2026-03-02"'],
  ['2026-03-02 10:00:00', 'datetime'],
  ['wide', 'list'],
])('lets a text field that holds "%s" become a %s, unless that doesn’t fit', async (value, type, fault) => {
  const company = oddFolder()
  const first = await company.restart()
  first.run('update vo_trip set size = ?', value)
  first.close()
  company.remove('rows')
  company.edit<DataModel>(trip, ({ fields }) => {
    for (const field of fields) if (field.name === 'size') field.type = type
  })
  // Once more: what was refused is not taken for granted by the next start.
  for (let start = 0; start < 2; start++) {
    const started = company.restart()
    if (fault) await expect(started).rejects.toThrow(fault)
    else (await started).close()
  }
})
