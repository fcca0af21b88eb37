/*
 * Checks, against a running test server, that a save, a publish or a delete is turned down when
 * somebody else has stored the content since it was loaded. A table of cases describes for each
 * kind of shared content how to load it, what to keep from the reply and how to send it back, and
 * the parametrised tests run the same steps over them. Two signed-in users play the two designers.
 * One database serves all the tests and its stamps go on counting, so content that exists already
 * is loaded first rather than expected at a fixed stamp.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { StampedReply } from '../../common/wire/stamp'
import { startTestServer } from '../testing'

const server = startTestServer()
// Both get the same rights, so a refusal between them comes from the stamps and not from what one
// of them may do.
server.db.run("update people set rights = 'user,designer,admin' where code in ('sheji', 'linfan')")
const [mine, theirs] = [server.signIn('sheji'), server.signIn('linfan')]
afterAll(server.stop)

type Reply = StampedReply & { headerstamp?: string }
type Values = Record<string, unknown>
type Question = [operation: string, values: Values]

async function ask([name, values]: Question, caller = mine): Promise<Reply> {
  return (await server.ask(name, values, caller)).json()
}

/** What designers share: how it is loaded, what a page then knows of it, and how that goes back with a save. */
interface Shared {
  load: Question
  known(reply: Reply): Values
  save(text: string, known: Values): Question
}

const whole = (load: Question, save: string, content: (text: string) => Values): Shared => ({
  load,
  known: ({ stamp }) => ({ stamp }),
  // What is known goes last: the style sheet's load already has a `stamp` of its own, which must
  // give way to the one from the reply.
  save: (text, known) => [save, { ...load[1], ...content(text), ...known }],
})

/** A row of a list, which carries its own stamp. */
const definition = (load: string, save: string, field: string, changed: string): Shared => ({
  load: [load, { formid: 'customer' }],
  // The list comes as an array or as JSON text. Its last row stands for the whole kind, and an
  // empty list gives a record without a stamp, which would be saved unconditionally.
  known({ result }) {
    const rows = (typeof result === 'string' ? JSON.parse(result) : result) as Values[]
    return rows.at(-1) ?? {}
  },
  // The row goes back whole with one field changed, so its stamp travels inside the row and not
  // beside `formid`.
  save: (text, known) => [save, { formid: 'customer', [field]: { ...known, [changed]: text } }],
})

const design = (text: string) => ({ formctl: { form: { title: text }, list: [] } })
const graph = (text: string) => ({ data: { nodeList: [], linkList: [], text } })
const process = (code: string): Question => ['sysrun_getpro', { code }]

const everything: Record<string, Shared> = {
  form: whole(['vue_getdesignmodel', { formid: 'customer' }], 'vue_savedesignmodel', design),
  part: whole(['vue_getdesignmodelpart', { formid: 'low_stock' }], 'vue_savedesignmodelpart', design),
  'data set': definition('sysrun_getdatacollection', 'sysrun_savedatacollection', 'ds', 'remark'),
  parameter: definition('vue_getformpara', 'vue_saveformpara', 'parainfo', 'cparatitle'),
  'style sheet': whole(['sysrun_getcss', { stamp: '1' }], 'sysrun_savecss', (data) => ({ data })),
  'snippet library': whole(['sysrun_getcodedemo', {}], 'sysrun_savecodedemo', (text) => ({ doc: [text] })),
  component: whole(['sysrun_getusertmp', { key: 'order_summary' }], 'sysrun_saveusertmp', (title) => ({
    data: { ccontent: JSON.stringify({ title }) },
  })),
  'main frame': whole(['vue_getmainform', { key: 'demo' }], 'vue_savemainform', (title) => ({
    config: { title },
  })),
  'approval flow': whole(['sysrun_getflowdata', { voucherno: 'order' }], 'sysrun_saveflowdata', graph),
  'flow map': whole(['sysrun_getflowmap', { flowcode: 'sales_map' }], 'sysrun_saveflowmap', graph),
  'business rule': whole(['sysrun_getruleflow', { flowcode: 'order_rules' }], 'sysrun_saveruleflow', graph),
  process: whole(process('customer_sales'), 'sysrun_saveprodata', graph),
  'process header': {
    ...whole(process('customer_sales'), 'sysrun_savepro', (name) => ({ name })),
    // Header and drawing come in one reply but are counted apart, so the header has to send back
    // its own stamp.
    known: ({ headerstamp }) => ({ stamp: headerstamp }),
  },
  'task flow': whole(['sysrun_getproflow', { code: 'monthly_sales' }], 'sysrun_saveproflowdata', graph),
}

// Makes sure that the list of parameters has a row to load.
beforeAll(() => ask(['vue_saveformpara', { formid: 'customer', parainfo: { cparaname: 'level' } }]))

it.each(Object.entries(everything))(
  'a later save of a %s replaces nothing unasked',
  async (_name, shared) => {
    const { load, save } = shared
    const known = shared.known(await ask(load))
    const saved = await ask(save('first', known))
    expect(saved).toMatchObject({ bsuc: true })
    // The answer was lost, and the designer saves again. What the change has brought about is told with the first answer.
    const untold = 'notice' in saved && { notice: '', said: '' }
    // This repeat still sends the old stamp. It passes because the same person sends the same
    // content, and the stamp isn't counted up again.
    expect(await ask(save('first', known))).toEqual({ ...saved, ...untold })

    const stored = await ask(load)
    // If both loaded stamp 4, the first save made it 5, so this one, still sending 4, is refused
    // and told 5.
    const refused = await ask(save('second', known), theirs)
    expect(refused).toMatchObject({ bsuc: false, changed: { person: '沈若溪', stamp: saved.stamp } })
    expect(refused.changed?.time).toMatch(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/)
    expect(await ask(load)).toEqual(stored)

    const { stamp } = refused.changed ?? {}
    // Sending the stamp from the refusal is the consent to replace what the other one saved.
    expect(await ask(save('second', { ...known, stamp }), theirs)).toMatchObject({ bsuc: true })
    expect(JSON.stringify(await ask(load))).toContain('second')
    // Clients that know no stamps are served as ever.
    expect(await ask(save('third', { ...known, stamp: '' }))).toMatchObject({ bsuc: true })
  },
)

it.each(Object.entries(everything))(
  'who got no answer to the save of a %s may change it and save again',
  async (name, { load, known, save }) => {
    const seen = known(await ask(load))
    // All tries send the stamp seen at the start; `newid` ties them together and `attempt` gives
    // their order.
    const attempt = (text: string, count: number) => {
      const [operation, values] = save(text, seen)
      return ask([operation, { ...values, newid: name, attempt: count }])
    }
    expect(await attempt('lost', 1)).toMatchObject({ bsuc: true })
    // With 4 seen, the lost try stored 5. This one sends 4 again, but the stamp of the former try
    // counts as seen too, so it stores 6.
    const second = await attempt('corrected', 2)
    expect(second).toMatchObject({ bsuc: true })
    // The first one was held up on its way.
    expect(await attempt('lost', 1)).toEqual(second)
    const stored = await ask(load)
    expect(JSON.stringify(stored)).toContain('corrected')

    // Somebody else's save now follows the second try, so neither the stamp seen at first nor that
    // of the own try is the last one, and the third try is refused.
    await ask(save('another', known(stored)), theirs)
    expect(await attempt('mine', 3)).toMatchObject({ changed: { person: '林帆' } })
  },
)

it('a flow that was published and a data set that was deleted meanwhile are not simply replaced', async () => {
  const { load, save, known } = everything['approval flow'] as Shared
  server.db.run('delete from flow_drafts')
  const opened = await ask(load)
  const { cflowdata } = opened.result as { cflowdata: string }
  // Sent without a stamp, so it is stored in any case.
  await ask(['sysrun_saveflowdata', { voucherno: 'order', data: cflowdata }], theirs)
  // The second one is a press after a lost answer.
  for (const press of ['first', 'second'])
    expect(await ask(['sysrun_pubflowdata', { voucherno: 'order' }], theirs), press).toMatchObject({
      bsuc: true,
      result: { icount: 1 },
    })
  expect(await ask(['sysrun_pubflowdata', { voucherno: 'order', ...known(opened) }])).toMatchObject({
    changed: { person: '林帆' },
  })
  // Publishing doesn't wipe out who saved last: the page opened before is still refused, for
  // saving as for publishing.
  expect(await ask(save('mine', known(opened)))).toMatchObject({ changed: { person: '林帆' } })

  const sets = everything['data set'] as Shared
  const set = sets.known(await ask(sets.load))
  await ask(['sysrun_deldatacollection', { ds: set }], theirs)
  const refused = await ask(sets.save('mine', set))
  // A row that is gone counts as stamp 0, with nobody to name and no time.
  expect(refused).toMatchObject({ bsuc: false, changed: { stamp: '0', person: '', time: '' } })
  // Sending that 0 agrees to create the data set anew.
  expect(await ask(sets.save('mine', { ...set, stamp: '0' }))).toMatchObject({ bsuc: true })
})

it.each<[string, (known: Values) => Question]>([
  ['approval flow', (known) => ['sysrun_pubflowdata', { voucherno: 'order', ...known }]],
  ['process', (known) => ['sysrun_processpub', { code: 'customer_sales', ...known }]],
  ['task flow', (known) => ['sysrun_processflowpub', { code: 'monthly_sales', ...known }]],
  ['data set', (known) => ['sysrun_deldatacollection', { ds: known }]],
  [
    'parameter',
    ({ cparaname, stamp }) => ['vue_delformpara', { formid: 'customer', paraname: cparaname, stamp }],
  ],
])('a %s that others have changed is neither published nor deleted unseen', async (name, act) => {
  // The names in the table above must be keys of `everything`, which lends its way to load and
  // save.
  const { load, known, save } = everything[name] as Shared
  const seen = known(await ask(load))
  expect(await ask(save('theirs', seen), theirs)).toMatchObject({ bsuc: true })
  const refused = await ask(act(seen))
  expect(refused).toMatchObject({ bsuc: false, changed: { person: '林帆' } })
  // So is what somebody has saved in another tab.
  expect(await ask(act(seen), theirs)).toMatchObject({ changed: { person: '林帆' } })
  // After a fresh load the same action is no longer held up by the stamp; only that is checked
  // here, not its whole answer.
  expect((await ask(act(known(await ask(load))), theirs)).changed).toBeUndefined()
})

it('what a try has made gets another code only as long as nobody has gone on with it', async () => {
  const attempt = (code: string, count: number) =>
    ask(['sysrun_savepro', { code, name: 'new', stamp: '0', newid: 'renamed', attempt: count }])
  // `entries` counts from 0, so "first" is attempt 1 and "second" attempt 2, which renames the row
  // instead of adding one.
  for (const [count, code] of ['first', 'second'].entries()) await attempt(code, count + 1)
  expect(await ask(process('first'))).toMatchObject({ bsuc: false })
  // The drawing raises another stamp of the same row. The sum of its stamps then no longer equals
  // the one the last try got, so the third code gets a new row and "second" keeps its drawing.
  await ask(['sysrun_saveprodata', { code: 'second', ...graph('drawn') }], theirs)
  expect(await attempt('third', 3)).toMatchObject({ bsuc: true })
  expect(JSON.stringify(await ask(process('second')))).toContain('drawn')
  expect(JSON.stringify(await ask(process('third')))).not.toContain('drawn')
})
