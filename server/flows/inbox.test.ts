/*
 * Checks the inbox, the phone's list and the task list against more waiting tasks than one answer
 * holds. The records, runs and tasks are inserted once while the module loads, each step selecting
 * from the one before, and the three tests share them. Record r1 is the oldest and r2100 the
 * newest, which the expected orders rely on.
 */
import { afterAll, expect, it } from 'vitest'
import { startTestServer } from '../testing'

const server = startTestServer()
const { db } = server
afterAll(server.stop)

type Row = Record<string, string>
const session = server.signIn('liuyang')

/**
 * The type argument is only a promise about the answer; nothing checks it at run time.
 */
async function call<Answer>(name: string, values: Row): Promise<Answer> {
  return (await server.ask(name, values, session)).json<Answer>()
}

/** More than any list sends at once. The first one is the oldest; every hundredth is urgent. */
const many = 2100
/**
 * The single node asks for a signature, which the first test expects back as `bsign` "1".
 */
const graph = JSON.stringify({ nodeList: [{ id: 'n', meta: { data: { bsign: true } } }] })
db.run("insert into flows (id, model, graph, published) values (99, 'request', ?, '')", graph)
db.run(
  `insert into vo_request (keyid, ccode, creason, itotal)
   with recursive n(i) as (select 1 union all select i + 1 from n where i < ${many})
   select 'r' || i, 'r' || i, 'reason .' || i || '.', 12000 from n`,
)
// The number in the key sets both time and urgency: r100 is submitted 100 minutes after midnight,
// at 01:40, and is urgent because 100 % 100 is 0.
db.run(
  `insert into flow_runs (flow, model, record_key, title, form, submitter, submitted, urgent)
   select 99, 'request', keyid, 'request ' || keyid || '.', 'request', 'dengtao',
     datetime('2026-01-01', substr(keyid, 2) || ' minutes'), substr(keyid, 2) % 100 = 0
   from vo_request where creason like 'reason %'`,
)
db.run(
  `insert into flow_tasks (run, grade, node, kind, person, panel, need, in_turn, origin, note, ready, held, passed,
     state, memo, signature, arrived, done)
   select id, 0, 'n', 'approval', 'liuyang', 0, 1, 0, '', '', 1, 0, 0, '待审批', '', '', submitted, ''
   from flow_runs where flow = 99`,
)

it('the inbox has the newest tasks of each list, counts them all, and finds the oldest', async () => {
  const ask = async (more: Row = {}) => {
    const answer = await call<{ result: { children: Row[] }; result1: object }>('sysrun_getmywork', {
      ...{ verytype: 'sp', all: '0', ...more },
    })
    const { children } = answer.result
    return { children, keys: children.map(({ keyid }) => keyid), totals: answer.result1 }
  }
  const first = await ask()
  expect(first.children).toHaveLength(1000)
  // By date alone the first thousand would end at r1101. Record r100 comes because it is the 21st
  // in the urgent list.
  expect(first.keys).toContain('r100')
  expect(first.children[0]).toMatchObject({ bsign: '1' })
  // 2100 / 100 gives 21 urgent tasks, and these aren't counted in the group as well.
  expect(first.totals).toEqual({ groups: { request: many - 21 }, urgent: 21, held: 0 })
  expect((await ask({ pagesize: '5000' })).children).toHaveLength(many)

  // What is ticked comes too, as long as it waits.
  const ticked = first.children.find(({ keyid }) => keyid === 'r2099')?.bs_flowdetail_autoid ?? ''
  // The dot after r1 keeps r10 and r100 out. Key 0 belongs to no task and must do no harm.
  const found = await ask({ memo: 'reason r1.', keys: `${ticked},0` })
  // The ticked r2099 is sent but not counted, since the search didn't find it.
  expect(found).toMatchObject({ keys: ['r2099', 'r1'], totals: { groups: { request: 1 }, urgent: 0 } })
  expect((await ask({ memo: 'request r1.' })).keys).toEqual(['r1'])
})

it('the phone’s list goes on to its end, and its filter finds the oldest', async () => {
  const ask = async (pagenum: number, filter: object) => {
    const sent = { pagenum: String(pagenum), filter: JSON.stringify(filter) }
    const { result, result1 } = await call<{ result: Row[]; result1: object }>('sysrun_mywork', sent)
    return { keys: result.map(({ cvoucherid }) => cvoucherid), ...result1 }
  }
  const last = await ask(many / 20, {})
  // With 20 rows to a page, 2100 tasks fill 105 pages, and the last row of the last page is the
  // oldest.
  expect([last.keys.at(-1), last]).toMatchObject(['r1', { pagecount: many / 20 }])
  expect(await ask(1, { des: 'reason .1.' })).toMatchObject({ keys: ['r1'], pagecount: 1 })
})

it('the list of tasks says what each record is about, and people search and sort by it', async () => {
  const ask = async (more: Row) => {
    const question = { typeid: 'my_task_list', limit: '2', ...more }
    return (await call<{ data: Row[] }>('sysrun_getvolistdata', question)).data
  }
  const [last] = await ask({ sort: JSON.stringify([{ property: 'cdescription', direction: 'desc' }]) })
  expect(last?.cdescription).toContain(`reason .${many}.`)
  // Dots on both sides make the number exact: "reason .21." doesn't contain ".1.".
  expect(await ask({ filterval: 'reason .1.' })).toMatchObject([{ cvoucherid: 'r1', ctitle: 'request r1.' }])
})
