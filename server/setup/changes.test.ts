/** What a company changes in its files from one start to the next, what the start says to it, and what pages show then. */
import { expect, it } from 'vitest'
import type { DataModel } from '../company/model'
import type { Db } from '../core/database'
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
