/** A year in which people come, move, marry and leave, held against a plain table of who reads, decides and gets what. */
import { expect, it } from 'vitest'
import { createCipher } from '../../common/encoding'
import { createApp } from '../app'
import { findModel } from '../company/company'
import type { Db } from '../core/database'
import { findSession, startSession } from '../core/sessions'
import { readSettings } from '../core/settings'
import type { Flow } from '../flows/flow'
import { publishFlow } from '../flows/runs'
import { readableRecords } from '../rights/forms'
import { newFolder } from './company-testing'

/**
 * An entry of people.json just as it is written. The code tells who it is: name and department may
 * change under it.
 */
interface Member {
  code: string
  name: string
  department: string
  rights?: string
}

/**
 * What the test expects of one record. `department` stays the one where it was entered, even when
 * that has closed, while `company` changes whenever the record passes to another one.
 */
interface Entered {
  key: string
  model: string
  maker: string
  department: string
  company: string
  version: string
  /** Everybody whom it has waited for; the last one may still have to decide. */
  approvers: string[]
  isOpen: boolean
}

/**
 * Each model bears the name of its reading rule: "self" adds nobody to those who took part, "dep"
 * adds the department, "corp" the company.
 */
const models = ['self', 'dep', 'corp']
const ENCODING_KEY = '0123456789abcdef0123456789abcdef'

/** The same numbers for the same seed. */
function dice(seed: number) {
  let state = seed
  const upTo = (most: number): number => {
    // The mask keeps the state from 0 to 2^31 - 1, so the fraction below stays under 1 and the
    // index within the list. Seed 2 gives 59559187 first, a fraction of about 0.028, which picks
    // the first of four items. An empty list gives undefined.
    state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff
    return Math.floor((state / 0x80000000) * most)
  }
  return <Item>(items: readonly Item[]): Item => items[upTo(items.length)] as Item
}

/**
 * Plays the months one by one: changes the files, starts again on the same data, lets people work,
 * and compares the database with the plain variables below. These are changed by the test's own
 * rules and never read back from the tables that they check.
 */
async function liveThrough(months: number, seed: number): Promise<void> {
  const oneOf = dice(seed)
  const folder = newFolder()
  const settings = readSettings({ DATA_DIR: folder.folder, ENCODING_KEY })
  const cipher = createCipher(ENCODING_KEY)

  const companyOf: Record<string, string> = { D1: 'A', D2: 'A', D3: 'A', D4: 'B' }
  const heads: Record<string, string> = { D1: 'h1', D2: 'h2', D3: 'h3', D4: 'h4' }
  // The order counts: the last one is the next to close, and the one before it takes over.
  let departments = Object.keys(companyOf)
  const titles = Object.fromEntries(departments.map((code) => [code, `Department ${code}`]))
  const companies = ['A', 'B']
  /** Where everybody went from a department that has closed. */
  const followedBy: Record<string, string> = {}
  let staff: Member[] = [
    { code: 'root', name: 'Root', department: 'D1', rights: 'user,designer,admin' },
    ...departments.map((department, at) => ({ code: `h${at + 1}`, name: `Head ${at}`, department })),
    ...[...departments, ...departments].map((department, at) => ({
      code: `p${at}`,
      name: `Person ${at}`,
      department,
    })),
  ]
  /** As the last start found them. */
  let known: Member[] = []
  const left: Member[] = []
  /** Since the last start: it has to know them by the name that they had. */
  const returned = new Set<string>()
  // Records stay here to the end, so that each month checks the old ones again, too.
  const records: Entered[] = []
  const inboxes = new Map<string, number>()
  // `join` and `succeed` share this count, so no new code is ever one that somebody had before.
  let newcomers = 0

  // Heads and root are left out: they don't move, marry or leave by chance, and heads are replaced
  // by `succeed` alone.
  const workers = () => staff.filter(({ code }) => code.startsWith('p'))
  const isHere = (person: string) => staff.some(({ code }) => code === person)
  const tell = (person: string) => inboxes.set(person, (inboxes.get(person) ?? 0) + 1)
  const join = (member: Member) => staff.push(member)
  const leave = (member: Member) => {
    // Takes the entry of the last start, since the database knows no later name. Whoever came
    // after that start was never stored, and so isn't noted as having left.
    staff = staff.filter((other) => other !== member)
    // Nobody has heard of what was to become of them since.
    left.push(...known.filter(({ code }) => code === member.code))
  }

  /** Only a department that passes to another company names one: the others stay where they are. */
  function writeStaff(named: readonly string[] = []): void {
    // Entries without a company test that a start leaves the department where it was.
    folder.write({
      'company/people.json': staff,
      'company/companies.json': companies.map((code) => ({ code, name: code })),
      'company/departments.json': departments.map((code) => ({
        ...{ code, name: titles[code], head: heads[code] },
        ...(named.includes(code) && { company: companyOf[code] }),
      })),
    })
  }

  /** Where those who have the records of a department work now. */
  const placeNow = (department: string): string =>
    followedBy[department] ? placeNow(followedBy[department]) : department

  function passRecords(department: string, company: string): void {
    // Compares with the company that the department still has, so this must run before `companyOf`
    // changes, and before `followedBy` sends the department's records on to another one.
    for (const record of records)
      if (placeNow(record.department) === department && record.company === companyOf[department])
        record.company = company
  }

  // What may happen between two starts. `pass` alone returns a text, the department whose company
  // the files have to name; the caller tells it by that.
  const changes = {
    join: () =>
      join({ code: `p${100 + ++newcomers}`, name: `New ${newcomers}`, department: oneOf(departments) }),
    // At least four workers stay, so there is always somebody to pick.
    leave: () => workers().length > 4 && leave(oneOf(workers())),
    back() {
      const member = oneOf(left)
      // Nobody may have left yet, and a former head doesn't come back: the post has been given to
      // another.
      if (!member?.code.startsWith('p')) return
      left.splice(left.indexOf(member), 1)
      // `marry` passes over them until the next start, which would refuse a former code with a new
      // name.
      returned.add(member.code)
      join({ ...member, department: oneOf(departments) })
    },
    move: () => void (oneOf(workers()).department = oneOf(departments)),
    marry: () => void (oneOf(workers().filter(({ code }) => !returned.has(code))).name += ' Marr'),
    close() {
      const [closed = '', next = ''] = [departments.at(-1), departments.at(-2)]
      // A start finds the successor by where the people of the last start have gone, whatever has
      // happened in the files since.
      const wasThere = ({ code }: Member) =>
        known.some((before) => before.code === code && before.department === closed)
      // Without anybody left from the last start, nothing would show which department follows. At
      // least two stay open.
      if (departments.length < 3 || !staff.some(wasThere)) return
      departments = departments.filter((code) => code !== closed)
      // Even those who had already moved elsewhere go to the next one, so that the successor is
      // beyond doubt.
      for (const member of staff)
        if (member.department === closed || wasThere(member)) member.department = next
      // Must come before `followedBy` is set: after that, no record would count as belonging to
      // the closed department. When D4 and then D3 have closed, `placeNow` leads from D4 over D3
      // to D2.
      passRecords(closed, companyOf[next] ?? '')
      followedBy[closed] = next
    },
    // The first one never closes.
    rename: () => void (titles.D1 += ' & Co.'),
    // The new company comes first, where a start looks for a default. Departments that name none
    // must still not slip into it.
    found: () => companies.length < 5 && companies.unshift(`C${companies.length}`),
    pass() {
      const department = oneOf(departments)
      const company = oneOf(companies)
      passRecords(department, company)
      companyOf[department] = company
      return department
    },
    // The old head's open approvals stay with them until `work` has them handed over.
    succeed() {
      const department = oneOf(departments)
      const head = staff.find(({ code }) => code === heads[department])
      if (head) leave(head)
      heads[department] = `h${100 + ++newcomers}`
      join({ code: heads[department], name: `Head ${newcomers}`, department })
    },
  }

  // The maker and all approvers read a record wherever they work now. Somebody with rights, here
  // root, reads it as well once any of these has left.
  function readersOf({ model, maker, approvers, department, company }: Entered): string[] {
    const isAmong = (member: Member) =>
      (model === 'dep' && member.department === placeNow(department)) ||
      (model === 'corp' && companyOf[member.department] === company)
    return staff
      .filter(
        (member) =>
          [maker, ...approvers].includes(member.code) ||
          isAmong(member) ||
          (member.rights && ![maker, ...approvers].every(isHere)),
      )
      .map(({ code }) => code)
      .sort()
  }

  /** One month at work: ends with all that the table says. */
  async function work(db: Db, now: Date): Promise<void> {
    const app = createApp(settings, db, { clock: () => now })
    // Calls the server as a client does, with encoded values and a new session for that person.
    const call = async (person: string, name: string, values: Record<string, string>) => {
      const payload = Object.entries(values).map(([key, value]) => [key, cipher.encode(value)])
      const reply = await app.inject({
        method: 'POST',
        url: `/plat/${name}`,
        headers: {
          'content-type': 'application/x-www-form-urlencoded',
          token: cipher.encode(`${person}&${startSession(db, person, now)}`),
        },
        payload: new URLSearchParams(Object.fromEntries(payload) as Record<string, string>).toString(),
      })
      return reply.json<{ msg: string; result: { KeyID: string } }>()
    }

    // Two records of each model a month.
    for (const model of [...models, ...models]) {
      const { code: maker, name, department } = oneOf(workers())
      const approver = heads[department] ?? ''
      const head = JSON.stringify({ keyid: '', cname: name, cdept: titles[department] })
      const saved = await call(maker, 'sysrun_savevodata', { vo: model, head, body: '{}' })
      const key = saved.result.KeyID
      const commit = { vo: model, key, comtype: '1', formid: model }
      expect((await call(maker, 'sysrun_flowcommit', commit)).msg).toBe('')
      tell(approver)
      // Calls run one after another, so the newest run is the one that this commit has begun.
      const version = String(db.one('select max(id) as id from flow_runs')?.id)
      const company = companyOf[department] ?? ''
      records.push({ key, model, maker, department, company, version, approvers: [approver], isOpen: true })
    }

    // Older records that are still waiting come up again, along with the new ones.
    for (const record of records.filter(({ isOpen }) => isOpen)) {
      const { key, model, version, approvers, maker } = record
      let decider = approvers.at(-1) ?? ''
      if (!isHere(decider)) {
        // The head of the department where it was entered takes over, or root if that has closed.
        const successor = departments.includes(record.department) ? (heads[record.department] ?? '') : 'root'
        const handOver = { version, nodeid: 'n1', percode: successor, veryoper: decider }
        expect((await call('root', 'sysrun_saveflowredirect', handOver)).msg).toBe('')
        approvers.push((decider = successor))
        tell(decider)
      }
      // Some wait for months.
      if (oneOf([true, false, false])) continue
      const ispass = oneOf(['0', '1', '2'])
      const decision = { info: `${model}^${key}^n1^${version}^sp^`, ispass, memo: '' }
      const others = staff.filter(({ code }) => code !== decider)
      // The wrong person has to try first: after the real decision, a refusal would prove nothing
      // about who may decide.
      expect((await call(oneOf(others).code, 'sysrun_flowvery', decision)).msg).not.toBe('')
      expect((await call(decider, 'sysrun_flowvery', decision)).msg).toBe('')
      record.isOpen = false
      // A maker who has left gets no message; the decider gets it instead, except when `ispass` is
      // "1".
      if (isHere(maker)) tell(maker)
      else if (ispass !== '1') tell(decider)
    }

    const readable = new Map(
      staff.map(({ code }) => {
        const user = findSession(db, { info: startSession(db, code, now) }, now, 8)?.user
        if (!user) throw new Error(`${code} can't sign in`)
        const keys = models.flatMap((model) => {
          // Runs the server's own condition for each person, so the comparison below finds both
          // records that are hidden wrongly and those shown wrongly.
          const { text, values } = readableRecords(findModel(db, model), { db, user })
          return db.all<{ keyid: string }>(text, ...values).map(({ keyid }) => keyid)
        })
        return [code, new Set(keys)]
      }),
    )
    for (const record of records) {
      const readers = [...readable].filter(([, keys]) => keys.has(record.key)).map(([code]) => code)
      const named = db.one(`select cname, cdept from vo_${record.model} where keyid = ?`, record.key)
      // Records show the present name of their maker, or the last one that the database knew if
      // they have left. The department's title stays even when it has closed.
      const { name } = [...staff, ...left].find(({ code }) => code === record.maker) ?? {}
      expect({ ...record, readers: readers.sort(), named }).toEqual({
        ...record,
        readers: readersOf(record),
        named: { cname: name, cdept: titles[record.department] },
      })
    }
    // Counts all messages since the first month, also for people who have left: one too many or
    // too few fails here.
    const received = db.all<{ person: string; count: number }>(
      'select person, count(*) as count from web_messages group by person',
    )
    expect(new Map(received.map(({ person, count }) => [person, count]))).toEqual(inboxes)
    await app.close()
  }

  for (const model of models)
    folder.write({
      [`models/${model}.json`]: {
        ...{ title: model, key: 'cno', flow: true, numbering: { prefix: model, digits: 4 } },
        fields: [
          { name: 'cno', title: 'Number', type: 'text' },
          { name: 'cname', title: 'By', type: 'text', value: '@@maker' },
          { name: 'cdept', title: 'For', type: 'text', value: '@@depname' },
        ],
      },
    })
  const items = models.map((code) => ({ code, name: code, page: `#/show?formid=${code}&isnew=1` }))
  folder.write({ 'company/menu.json': [{ code: '1001', name: 'Work', items }] })
  // Here every department names its company. D4 would otherwise begin in A, the first one, and not
  // in B.
  writeStaff(departments)
  const first = await folder.restart(new Date(2027, 0, 4, 9))
  const nodes = [{ prop: 'start' }, { prop: 'approval', data: { pertype: '4', depzg: 1 } }, { prop: 'end' }]
  const flow = {
    nodeList: nodes.map((meta, at) => ({ id: `n${at}`, meta: { desc: '审批', ...meta } })),
    linkList: nodes.slice(1).map((_, at) => ({ startId: `n${at}`, endId: `n${at + 1}` })),
  } as unknown as Flow
  for (const model of models) {
    publishFlow(first, findModel(first, model), flow, new Date(2027, 0, 4))
    // Sets the reading rule of the form to the name of its model, which `readersOf` relies on.
    first.run(
      "update form_data_sets set definition = json_set(definition, '$.cauthtype', ?), saver = 'root' where form = ?",
      ...[model, model],
    )
  }
  first.close()
  // A copy, since `move`, `marry` and `close` change the members themselves.
  known = structuredClone(staff)

  let open: [code: string, info: string][] = []
  for (let month = 0; month < months; month++) {
    const kinds = Object.keys(changes) as (keyof typeof changes)[]
    const chosen = ['move', 'leave', 'join', oneOf(kinds), oneOf(kinds), oneOf(kinds)] as const
    // `close` comes last, since a later move could take people away from the department that is to
    // follow.
    const inOrder = [...chosen].sort((one, other) => Number(one === 'close') - Number(other === 'close'))
    const passed = inOrder.map((kind) => changes[kind]())
    writeStaff(passed.filter((done) => typeof done === 'string'))
    returned.clear()
    const now = new Date(2027, month, 4, 9)
    const db = await folder.restart(now)
    known = structuredClone(staff)
    // What was open when the files changed goes on as whoever they are now.
    for (const [code, info] of open) {
      const { name, department = '' } = staff.find((member) => member.code === code) ?? {}
      const user = findSession(db, { info }, now, 8)?.user
      // Whoever has left is not in `staff`, so both name and company are expected to be undefined:
      // their session must find nobody.
      expect([code, user?.name, user?.company]).toEqual([code, name, companyOf[department]])
    }
    await work(db, now)
    // These begin an hour before the next start. After December, the date runs on into the next
    // year.
    open = staff.map(({ code }) => [code, startSession(db, code, new Date(2027, month + 1, 4, 8))])
    db.close()
    const gone = left[0]
    if (!gone) continue
    // Nobody gets anything of theirs.
    staff.push({ ...gone, name: 'Somebody new', department: 'D1' })
    writeStaff()
    await expect(folder.restart(now)).rejects.toThrow('who has left')
    // Takes the refused entry off again. The file still holds it until `writeStaff` runs in the
    // next month.
    staff.pop()
  }
}

it('everybody reads, decides and gets what they should, whoever comes, moves or leaves', async () => {
  // A longer run or another course of events can be set from outside. The same seed and number of
  // months repeat a run that has failed.
  const { YEAR_MONTHS: months = '4', YEAR_SEED: seed = '2' } = process.env
  await liveThrough(Number(months), Number(seed))
}, 600_000)
