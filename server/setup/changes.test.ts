/** What a company changes in its files from one start to the next, what the start says to it, and what pages show then. */
import { expect, it } from 'vitest'
import type { AttendanceGroup, Person, Staff } from '../company/company'
import type { DataModel } from '../company/model'
import type { Db } from '../core/database'
import { checkDesigner } from '../forms/designs'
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

const people = 'company/people.json'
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
const staff: Change[] = [
  {
    name: 'nobody has a number or an address that an earlier version made up',
    meanwhile(db) {
      db.run("update people set mobile = '10000000002', email = code || '@example.com'")
    },
    files({ edit }) {
      edit<Person[]>(people, ([ada, bo]) => {
        Object.assign(ada ?? {}, { mobile: '12345678901' })
        Object.assign(bo ?? {}, { confirmsBySms: true })
      })
    },
    says: ['"bo" can\'t sign in'],
    then(db) {
      const reached = db.all("select code, mobile, email from people where mobile <> '' or email <> ''")
      expect(reached).toEqual([{ code: 'ada', mobile: '12345678901', email: '' }])
    },
  },
  {
    name: 'who may design no more leaves their form to others',
    meanwhile(db) {
      db.run("insert into design_edits (form, person) values ('trip', 'ada')")
    },
    files({ edit }) {
      edit<Person[]>(people, ([ada, bo]) => {
        Object.assign(ada ?? {}, { rights: 'user' })
        Object.assign(bo ?? {}, { rights: 'designer' })
      })
    },
    says: [],
    then(db) {
      checkDesigner('trip', {
        db,
        user: { code: 'bo', name: 'Bo', rights: ['user', 'designer'], company: '' },
      })
    },
  },
  {
    name: 'the first company gets another code',
    files({ edit }) {
      edit<Staff['companies']>('company/companies.json', (companies) => {
        Object.assign(companies[0] ?? {}, { code: 'west' })
      })
    },
    says: [],
    then(db) {
      expect(db.all('select code from companies order by code')).toEqual([
        { code: 'south' },
        { code: 'west' },
      ])
    },
  },
  {
    name: 'people move, and check in at other hours',
    meanwhile(db) {
      db.run(
        `insert into check_ins (file_key, person, grp, shift, clock_type, created, latitude, longitude, distance, address,
           city, province, remark, result)
         select 'k', 'ulf', grp, id, 'on', '2027-01-04 08:00:00', 1, 1, 1, '', '', '', '', ''
         from attendance_shifts where begins = '08:00'`,
      )
    },
    files({ edit }) {
      edit<Person[]>(people, (all) => {
        for (const person of all) person.department = person.code === 'ulf' ? 'D1' : 'D3'
      })
      edit<AttendanceGroup[]>('company/attendance.json', (groups) => {
        const [hall] = groups
        Object.assign(hall ?? {}, { distance: 90, shifts: [['09:00', '12:00'], hall?.shifts?.[1]] })
        groups.pop()
      })
    },
    says: [],
    then(db) {
      expect(db.all('select grp, person from attendance_members order by person')).toEqual(
        ['ada', 'bo', 'dee'].map((person) => ({ grp: 'hall', person })),
      )
      expect(db.all('select begins from attendance_shifts where closed = 0 order by begins')).toEqual([
        { begins: '09:00' },
        { begins: '13:00' },
      ])
      expect(
        db.all('select distance, begins from check_ins c join attendance_shifts s on s.id = shift'),
      ).toEqual([{ distance: 1, begins: '08:00' }])
    },
  },
]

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
