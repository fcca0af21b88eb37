/** What a company changes in its files from one start to the next, what the start says to it, and what pages show then. */
import { expect, it } from 'vitest'
import { walkControls, type ControlDescriptor } from '../../common/design'
import type { Tile } from '../../common/wire/frame'
import { companyFiles } from '../../common/wire/stamp'
import { findModel, type AttendanceGroup, type MenuEntry, type Person, type Staff } from '../company/company'
import { departmentToday } from '../company/departments'
import type { DataModel, ModelField } from '../company/model'
import type { SourceFile } from '../company/source'
import type { Db } from '../core/database'
import type { User } from '../core/operation'
import { insertRow } from '../core/rows'
import { saveShared } from '../core/stamps'
import { checkDesigner } from '../forms/designs'
import { findSource, refuseLostFilters } from '../lists/selection'
import { nextNumber } from '../records/numbers'
import { designOf, formsOf, rereadForm } from '../rights/stored-forms'
import { oddFolder, saveDesign, type TestFolder } from './company-testing'
import { slipsIn } from './slips'

/**
 * One case for the table test below. meanwhile works on the database of the first start, files
 * then changes the folder, and then looks at the database of the second start. An empty says has
 * to be written out, whereas a missing news stands for none.
 */
interface Change {
  name: string
  /** What people and designers have done since the first start. */
  meanwhile?(db: Db): void
  /** What becomes of the files. */
  files(company: TestFolder): void
  /** Something of each line that the start says; nothing else is said. */
  says: string[]
  /** The same of what it tells once. */
  news?: string[]
  then?(db: Db): void
}

const people = 'company/people.json'
const trip = 'models/trip.json'
const user: User = { code: 'bo', name: 'Bo', rights: ['user', 'designer'], company: '' }
/**
 * A call uses up a number of the model's series. Year and month of the date go between the prefix
 * and the digits, so the first one is T-202612001.
 */
const numberIn = (db: Db, code: string) =>
  nextNumber(db, findModel(db, code), { prefix: 'T-', digits: 3 }, '2026-12-31')

/** Data that no page shows any more. */
const lostData: Change[] = [
  {
    name: 'a field that holds something gets another name',
    // The field needs a value to count as one that holds something. Saving gives the form a design
    // of its own, which goes on asking for "size"; a form that nobody has saved follows its model,
    // as the cases with "lake" show.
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
    meanwhile(db) {
      saveDesign(db, 'trip')
    },
    files({ edit }) {
      edit<DataModel>(trip, (model) => {
        const [steps] = model.bodies ?? []
        // Keeps the first body alone, and without "what", so that a single edit loses both a field
        // of a body and the whole body "costs".
        if (steps) model.bodies = [{ ...steps, fields: steps.fields.filter(({ name }) => name !== 'what') }]
      })
    },
    says: [
      'has no field "steps.what" any more',
      'has no body "costs" any more, in which people have entered 1 row',
      '"Trip with cards" asks for "steps.what"',
      '"Trips" asks for "steps.what"',
      '"Trips" asks for "costs"',
    ],
  },
  {
    name: 'lists lose a field by which pages filter and limit them',
    meanwhile(db) {
      saveDesign(db, 'trip_list', ({ list }) => {
        list.push({ type: 'text', field: 'size_list', isfilter: true })
      })
      db.run(
        `update form_data_sets set definition = json_set(definition, '$.clocksql', 'sort = 1') where form = 'trip_list'`,
      )
      rereadForm(db, 'trip_list')
    },
    files({ edit }) {
      edit<DataModel>(trip, (model) => {
        model.fields = model.fields.filter(({ name }) => name !== 'size' && name !== 'sort')
      })
    },
    says: [
      'has no field "size" any more',
      'has no field "sort" any more',
      '"Trip with cards" asks for "size"',
      '"All trips" asks for "size"',
      '"All trips" asks for "sort"',
      '"All trips" can\'t show its data, for its "Condition" (限定条件) names "sort"',
    ],
    // Both sources have to refuse a filter for the lost "size". The last two calls check by not
    // throwing: "name" is still a field, and "of_a_script" isn't among the lost ones.
    then(db) {
      const list = findSource('lists', 'trip_list', { db, user })
      const filters = (name: string) => ({ [name]: { value: 'wide' } })
      expect(() => refuseLostFilters(db, list, filters('size'))).toThrow('“size”已不在数据模型中')
      const query = findSource('lists', 'step_list', { db, user })
      expect(() => refuseLostFilters(db, query, filters('size'))).toThrow('“size”已不在数据模型中')
      refuseLostFilters(db, list, filters('name'))
      refuseLostFilters(db, list, filters('of_a_script'))
    },
  },
  {
    name: 'a choice goes that a record holds',
    files({ edit }) {
      edit<DataModel>(trip, ({ fields }) => {
        // Leaves only the first choice of a field. "Week" and "Überland" both go, but a record
        // holds only "Week", so the start has just one line.
        for (const { choices } of fields) choices?.splice(1)
      })
    },
    says: ['has no choice "Week" for "Kind" any more, and 1 record with it'],
  },
  {
    name: 'a model gets another name',
    meanwhile(db) {
      expect(numberIn(db, 'trip')).toBe('T-202612001')
    },
    files({ edit, remove, write }) {
      edit<DataModel>(trip, (model) => {
        // The bodies get new names as well, so that "tour" shares none with "trip". The old file
        // must be there for edit to read, hence it is removed afterwards.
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
      // T-202612001 was given out while the model was called "trip". Under its new name it goes on
      // with 002 instead of starting again at 001.
      expect(numberIn(db, 'tour')).toBe('T-202612002')
      // From now on it has numbers of its own, whatever others had that are gone.
      db.run('update number_series set last = 40 where model = ?', 'trip')
      expect(numberIn(db, 'tour')).toBe('T-202612003')
    },
  },
  {
    name: 'a list goes, and its entries in the menus stay',
    files({ edit, remove }) {
      remove('lists/trip_list.json')
      edit<Tile[]>('company/mobile-menu.json', (groups) => {
        // The tiles now name the lost list in the formid of their address. The start has to find
        // it in a link as well as in the other menu, and to put both places into one line.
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
const designs: Change[] = [
  {
    name: 'a field gets another choice, and one is called otherwise',
    // The forms "trip" and "trip_list" hold the model's own names for its choices and are to
    // follow it. "By the day" on the cards is a designer's wording, so that form stays as it is
    // and the start reports it.
    meanwhile(db) {
      saveDesign(db, 'trip')
      saveDesign(db, 'trip_list', ({ list }) => {
        list.push({ ...selectOf('ctypecode_list', kinds), isfilter: true })
      })
      saveDesign(db, 'trip_cards', ({ list }) => {
        list.push(selectOf('ctypecode', { 1: 'By the day' }))
      })
    },
    files({ edit }) {
      edit<DataModel>(trip, ({ fields }) => {
        const choices = fields.find(({ name }) => name === 'ctypecode')?.choices ?? []
        // The second choice keeps its code under another name, and code 12 is new. The cards have
        // code 1, though under their own name, so what they lack is the other three and not "Day,
        // short".
        Object.assign(choices[1] ?? {}, { name: 'Seven days' })
        choices.push({ code: '12', name: 'Month' })
      })
    },
    says: ['"Trip with cards" has choices of its own for "Kind" and lacks "Seven days", "Überland", "Month"'],
    then(db) {
      const now = ['Day, short', 'Seven days', 'Überland', 'Month']
      expect(choicesOn(db, 'trip')).toEqual([now])
      // What cells show, what their editor offers, and the filter.
      expect(choicesOn(db, 'trip_list')).toEqual([now, now, now])
      expect(choicesOn(db, 'trip_cards')).toEqual([['By the day']])
      // The form was saved once before the second start, and the page still sends the stamp 1. The
      // start has put new choices into the design since, so saving from that page must fail rather
      // than bring the old ones back.
      expect(() => saveAsOpened(db, 'trip', '1')).toThrow(companyFiles)
    },
  },
  {
    name: 'records are to go through an approval or an audit, and their form has no buttons for that',
    meanwhile(db) {
      saveDesign(db, 'place')
    },
    files({ edit }) {
      // Both models change alike, but only the form of "place" has been saved by a designer.
      // Nothing is said about "guide".
      for (const name of ['place', 'guide'])
        edit<DataModel>(`models/${name}.json`, (model) => Object.assign(model, { flow: true, audit: true }))
    },
    says: ['models/place.json says "flow"', 'models/place.json says "audit"'],
  },
  {
    name: 'a form that follows its model changes while a designer has it open',
    files({ edit }) {
      edit<DataModel>('models/place.json', ({ fields }) => {
        fields.push({ name: 'lake', title: 'Lake', type: 'text' })
      })
    },
    says: [],
    then(db) {
      expect(formsOf(db).get('place')?.uses.inputs).toContainEqual(expect.objectContaining({ field: 'lake' }))
      // Nobody has saved this form, so the page sends the stamp 0, which must no longer do once
      // the start has added "lake".
      expect(() => saveAsOpened(db, 'place', '0')).toThrow(companyFiles)
    },
  },
  {
    name: 'no menu names a list any more, and the form of its records gets another field',
    files({ edit }) {
      edit<MenuEntry[]>('company/menu.json', (groups) => {
        for (const group of groups) group.items = []
      })
      edit<DataModel>('models/place.json', ({ fields }) => {
        fields.push({ name: 'lake', title: 'Lake', type: 'text' })
      })
    },
    says: [],
    then(db) {
      expect(formsOf(db).get('place')?.uses.inputs).toContainEqual(expect.objectContaining({ field: 'lake' }))
    },
  },
  {
    name: 'a designer has changed a data set in a version that noted no savers of them',
    meanwhile(db) {
      // Imitates such a database: the noted content of the form files is emptied, and SQL changes
      // the data set without noting who did it. In the second update json('true') puts in a real
      // boolean; a plain 'true' would become a text and miss the expectation below.
      db.run("update taken_files set content = '' where path like 'forms/%'")
      db.run(
        "update form_data_sets set definition = json_set(definition, '$.bnotautoload', json('true')) where form = 'two_lists'",
      )
    },
    files({ edit }) {
      for (const id of ['two_lists', 'trip_cards'])
        edit<{ title: string }>(`forms/${id}.json`, (form) => (form.title = 'New'))
    },
    says: [],
    then(db) {
      const [lists, cards] = ['two_lists', 'trip_cards'].map((id) => formsOf(db).get(id))
      expect(lists?.definitions[0]).toMatchObject({ bnotautoload: true })
      // Both files got a new title. "two_lists" has been changed by a designer and keeps its own,
      // while "trip_cards" is as it was and takes "New".
      expect([lists?.title, cards?.title]).toEqual(['Two lists', 'New'])
    },
  },
  {
    name: 'a form got another title in a version whose scripts went on with the first one',
    meanwhile(db) {
      saveDesign(db, 'place')
      // The script still names "Places", although the title becomes "Site" below. Stringifying
      // escapes the quotes in it, for json(?) accepts nothing but JSON text.
      const call = JSON.stringify(`this.nameRecord("Places", 'ccode'); this.nameRecord('Own')`)
      db.run(
        "update forms set title = 'Site', design = json_set(design, '$.form.aftervoucherload', json(?)) where id = 'place'",
        call,
      )
      // Takes the row away, as in a database of a version that had none. The second start then has
      // to empty the first title in the script with no file changed, and to leave 'Own' alone.
      db.run("delete from taken_files where path = 'records named by forms'")
    },
    files() {},
    says: [],
    then(db) {
      expect(designOf(db, 'place')?.form?.aftervoucherload).toBe(
        "this.nameRecord('', 'ccode'); this.nameRecord('Own')",
      )
    },
  },
  {
    name: 'a model is closed to some after its pages were designed',
    meanwhile(db) {
      for (const id of ['place', 'place_list', 'form_refer_place']) saveDesign(db, id)
    },
    files({ edit }) {
      edit<DataModel>('models/place.json', (model) => Object.assign(model, { rights: 'admin' }))
    },
    says: ['"Trips" can pick from refers/place.json', '"Guides" can pick from refers/place.json'],
    // The rights of the model reach even forms that a designer has saved, so the three of "place"
    // become "admin". "guide_list" stays open to users; that guides can pick from the closed model
    // is only reported.
    then(db) {
      const pages = ['place', 'place_list', 'form_refer_place', 'guide_list']
      expect(pages.map((id) => formsOf(db).get(id)?.rights)).toEqual(['admin', 'admin', 'admin', 'user'])
    },
  },
]

const kinds = { 1: 'Day, short', 10: 'Week', 11: 'Überland' }

const selectOf = (field: string, choices: Record<string, string>) => ({
  type: 'select',
  field,
  options: { options: Object.entries(choices).map(([value, label]) => ({ value, label })) },
})

/** The names that each place of a design has for the kinds of trips. */
function choicesOn(db: Db, id: string): string[][] {
  type Entries = { name?: string; label?: string }[]
  return [...walkControls(designOf(db, id)?.list as ControlDescriptor[])]
    .filter(({ field, coltype }) => field?.startsWith('ctypecode') && !coltype)
    .flatMap(({ enumarr, options }) => {
      // options.options is either the list of entries, as selectOf makes it, or an object that
      // holds the list one level deeper. Both come down to one list here, and the last step takes
      // the name of an entry before its label.
      const inner = (options?.options as { options?: Entries } | Entries | undefined) ?? []
      return [enumarr as Entries | undefined, Array.isArray(inner) ? inner : inner.options]
    })
    .flatMap((entries) => (entries ? [entries.map(({ name, label }) => name ?? label ?? '')] : []))
}

/** Saves a design from a page that was opened when the form had this stamp. */
function saveAsOpened(db: Db, id: string, stamp: string): void {
  // The design that is sent is empty. Callers care only about whether the stamp is refused.
  const sent = { stamp, newid: '', attempt: '' }
  saveShared({ table: 'forms', key: { id } }, { design: '{"list":[]}' }, sent, { db, user, now: new Date() })
}

/** People, companies and languages. */
const staff: Change[] = [
  {
    name: 'nobody has a number or an address that an earlier version made up',
    meanwhile(db) {
      db.run("update people set mobile = '10000000002', email = code || '@example.com'")
    },
    files({ edit }) {
      // By now everybody has a made-up number. Ada gets one in the file, and Bo must confirm by
      // SMS without having one there. The start drops what was made up, so Ada alone can be
      // reached and Bo can't sign in.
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
      // Ada's row in design_edits ties the form to her, but she may design no more. The call must
      // let Bo in, and checks that by not throwing.
      checkDesigner('trip', { db, user })
    },
  },
  {
    name: 'the first company gets another code',
    files({ edit }) {
      edit<Staff['companies']>('company/companies.json', (companies) => {
        // Only the code changes. The name stays North, so old and new differ in the news by the
        // code in brackets.
        Object.assign(companies[0] ?? {}, { code: 'west' })
      })
    },
    says: [],
    news: ['Sales (D1) has passed from North (north) to North (west)', 'Shops (D2)', 'Warehouse (D10)'],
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
        // The first shift gets new hours and the second stays as it was, so one row is added and
        // one reopened, while 08:00 remains closed. After that, pop takes a whole group away.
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
      // The join finds the check-in only because the closed 08:00 shift still has its row. The
      // distance is the 1 noted at the check-in, not the 90 that the group has now.
      expect(
        db.all('select distance, begins from check_ins c join attendance_shifts s on s.id = shift'),
      ).toEqual([{ distance: 1, begins: '08:00' }])
    },
  },
  {
    name: 'somebody moves to another company, and a department passes to it, after the data of an earlier version',
    meanwhile(db) {
      for (const person of ['dee', 'bo', 'ulf'])
        db.run('insert into vo_trip (keyid, cno, zolva_maker) values (?, ?, ?)', person, person, person)
      // Entered before Ulf moved to the south.
      db.run(
        "insert into vo_trip (keyid, cno, zolva_maker, zolva_company) values ('old', 'old', 'ulf', 'north')",
      )
      db.run("delete from taken_files where path like '% of records'")
    },
    files({ edit }) {
      edit<Person[]>(people, (all) => {
        for (const person of all) if (person.code === 'dee') person.department = 'D3'
      })
      edit<Staff['departments']>('company/departments.json', (departments) => {
        for (const department of departments) if (department.code === 'D10') department.company = 'south'
      })
    },
    says: [],
    news: [
      'The department Warehouse (D10) has passed from North (north) to South (south), with what was entered there (1)',
    ],
    // Rows without a place get the department that their maker had before this start: Dee's gets
    // D2, although the file has her in D3. Bo's gets D10 and passes to the south with it, which is
    // the 1 in the news. "old" has a company already and is left alone, so its department stays
    // empty.
    then(db) {
      const places = "cno || ' ' || zolva_company || ' ' || zolva_department as place"
      expect(db.all(`select ${places} from vo_trip where zolva_maker <> '' order by cno`)).toEqual(
        ['bo south D10', 'dee north D2', 'old north ', 'ulf south D3'].map((place) => ({ place })),
      )
    },
  },
  {
    name: 'people and departments go that rights to buttons name',
    meanwhile(db) {
      db.run("insert into vo_button_right (keyid, cform, ctitle) values ('1', 'trip', 'Trip')")
      db.run("insert into vo_trip (keyid, cno, zolva_maker, zolva_department) values ('1', '1', 'dee', 'D2')")
      for (const [person, department] of [
        ['ulf', ''],
        ['dee', ''],
        ['', 'D2'],
        ['', 'D1'],
      ] as const)
        db.run(
          "insert into vb_button_right_lines (headid, cperson, cdepartment, cdepname) values ('1', ?, ?, 'Dep')",
          ...[person, department],
        )
    },
    files({ edit }) {
      edit<Person[]>(people, (all) => {
        all.pop()
        for (const person of all) person.department = 'D1'
      })
      // Takes out D2 and the department after it. Of the four lines of rights, those for Dee and
      // D1 still hold, so the start names the other two, Ulf and D2. The people who are left are
      // all in D1, which takes over the record of D2.
      edit<Staff['departments']>('company/departments.json', (all) => all.splice(1, 2))
    },
    says: ['The rights to buttons of "Trip" name Ulf (ulf),Dep (D2), no longer there'],
    news: ['Shops (D2) is gone, and what was entered there (1) belongs to Sales (D1) now'],
  },
  {
    name: 'a company and a department are entered above the others, and somebody gets another name',
    meanwhile(db) {
      // The published approval knows Dee by name and not by code. Renaming her has to bring news,
      // but nothing in what the start says.
      const data = { pertype: '6', cond: "copername = 'Dée'" }
      const graph = JSON.stringify({
        nodeList: [{ id: 'n1', meta: { prop: 'approval', data } }],
        linkList: [],
      })
      insertRow(db, 'flows', { model: 'trip', graph, published: '2027-01-03 12:00:00' })
    },
    files({ edit }) {
      edit<Staff['companies']>('company/companies.json', (all) =>
        all.unshift({ code: 'all', name: 'Holding' }),
      )
      edit<Staff['departments']>('company/departments.json', (all) => {
        all.unshift({ code: 'D0', name: 'Board' })
      })
      edit<Person[]>(people, (all) => {
        all.push({ code: 'new', name: 'Nia' })
        for (const person of all) {
          if (person.code === 'bo') delete person.department
          if (person.code === 'dee') person.name = 'Dée Ólafs'
        }
      })
    },
    says: [],
    news: ['"dee" is called Dée Ólafs now, and was Dée: still the same person'],
    // Newcomers without a place go to the first one in the file: D0 to the holding, Nia to D0.
    // Those known before keep theirs: D1, D2 and D10 stay in the north, and Bo, whose entry has
    // lost its department, stays in D10.
    then(db) {
      expect(db.all('select code, company from departments order by code')).toEqual([
        { code: 'D0', company: 'all' },
        { code: 'D1', company: 'north' },
        { code: 'D10', company: 'north' },
        { code: 'D2', company: 'north' },
        { code: 'D3', company: 'south' },
      ])
      expect(db.all("select code, department from people where code in ('bo', 'new') order by code")).toEqual(
        [
          { code: 'bo', department: 'D10' },
          { code: 'new', department: 'D0' },
        ],
      )
    },
  },
]

it.each([...lostData, ...designs, ...staff])('$name', async ({ meanwhile, files, says, news = [], then }) => {
  const company = oddFolder()
  const first = await company.restart()
  // The unchanged folder must start without a word, or the lines found later couldn't be put down
  // to the change.
  expect(slipsIn(first)).toEqual([])
  meanwhile?.(first)
  first.close()
  // Stored since the first start; they would name what the models have lost.
  company.remove('rows')
  files(company)
  const db = await company.restart()
  // Comparing whole arrays fixes the number and order of the lines as well; within a line, only
  // the given part has to occur.
  expect(slipsIn(db)).toEqual(says.map((part) => expect.stringContaining(part) as string))
  expect(company.news).toEqual(news.map((part) => expect.stringContaining(part) as string))
  then?.(db)
  db.close()
})

it('gives nobody the code of somebody who has left or of a department that has closed, and takes these back', async () => {
  const company = oddFolder()
  const first = await company.restart()
  first.run("insert into vo_trip (keyid, cno, zolva_department) values ('1', '1', 'D10')")
  first.close()
  // Replaces the last entry, or removes it when no other is given. After add, the last one is the
  // entry just added, so a refused entry is swapped without touching the rest.
  const setLast = (path: string, entry?: object) => {
    company.edit<object[]>(path, (all) => all.splice(all.length - 1, 1, ...(entry ? [entry] : [])))
  }
  const departments = 'company/departments.json'
  company.edit<Person[]>(people, (all) => {
    for (const person of all) person.department = 'D1'
  })
  setLast(people)
  setLast(departments)
  ;(await company.restart()).close()
  const add = (path: string, entry: object) => {
    company.edit<object[]>(path, (all) => all.push(entry))
  }
  add(people, { code: 'ulf', name: 'Ulla' })
  // A code stays tied to the name it had: "ulf" is refused for Ulla and taken back for Ulf. D10
  // goes the same way below, refused as Lawyers and reopened as Warehouse.
  await expect(company.restart()).rejects.toThrow('"ulf" was Ulf, who has left')
  setLast(people, { code: 'Dee', name: 'Dee' })
  await expect(company.restart()).rejects.toThrow('"Dee" and "dee" differ in large and small letters alone')
  setLast(people, { code: 'ulf', name: 'Ulf' })
  add(departments, { code: 'D10', name: 'Lawyers' })
  await expect(company.restart()).rejects.toThrow('"D10" was Warehouse, which has closed')
  setLast(departments, { code: 'D10', name: 'Warehouse' })
  const db = await company.restart()
  expect(db.one("select name, kind from people where code = 'ulf'")).toEqual({ name: 'Ulf', kind: 'inner' })
  expect(db.one("select closed from departments where code = 'D10'")).toEqual({ closed: 0 })
  db.close()
})

it('hands on what a department has taken over when it closes, too, and to another company', async () => {
  const company = oddFolder()
  const first = await company.restart()
  first.run(
    "insert into vo_trip (keyid, cno, zolva_department, zolva_company) values ('1', '1', 'D3', 'south')",
  )
  first.close()
  for (const [last, next] of [
    ['D3', 'D4'],
    ['D4', 'D1'],
  ] as const) {
    // Everybody leaves the department before its entry goes. The first round puts D4 in the place
    // of D3, still in the south; the second removes D4 without a successor, and its people go to
    // D1 in the north.
    company.edit<Person[]>(people, (all) => {
      for (const person of all) if (person.department === last) person.department = next
    })
    company.edit<Staff['departments']>('company/departments.json', (all) => {
      const at = all.findIndex(({ code }) => code === last)
      all.splice(at, 1, ...(next === 'D4' ? [{ code: next, name: 'Later', company: 'south' }] : []))
    })
    ;(await company.restart()).close()
  }
  const db = await company.restart()
  // D3 has to be followed over two steps, to D4 and from there to D1. The record leaves the south
  // only with the second, since D4 still belonged there.
  expect(departmentToday(db, 'D3')).toBe('D1')
  expect(db.one("select zolva_company from vo_trip where keyid = '1'")).toEqual({ zolva_company: 'north' })
  db.close()
})

// The first case checks the full message, the others with a fault only the value in it. 2026-02-30
// is written like a day but isn't in the calendar; a date takes no time, a datetime needs one, and
// a list accepts even "wide".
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
