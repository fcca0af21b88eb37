/*
 * Drives the server's operations as different people and checks the wording that each reader gets
 * for approvals, work lists and record summaries. The tests share one server and its database, so
 * records, runs and messages of earlier tests are still there for later ones. Most of them save a
 * request, submit it as one person, then read it as the approver or look straight into the
 * database. The run just started is found by its highest id, so the tests have to run one after
 * another.
 */
import { afterAll, expect, it, onTestFinished } from 'vitest'
import { hear, heardSentence } from '../../common/heard'
import { findModel } from '../company/company'
import { storeFormFile } from '../setup/form-files'
import { takeCompany } from '../setup/prepare'
import { startTestServer } from '../testing'
import { recordDescriber } from './work-items'

const { db, ask, cipher, signIn, stop } = startTestServer()
afterAll(stop)
// Names have to be there in time.
db.queries.warmUp()

/**
 * Expected English is built from the stored translations, so rewording one of them doesn't break
 * the tests. A part without a translation stays as it is, which is how names and free text come
 * through.
 */
const english = new Map(
  db
    .all("select source, translation from translations where lang = 'clang1'")
    .map(({ source, translation }) => [String(source), String(translation)]),
)
/** A stored text as its reader gets it in English. */
const inEnglish = (text: string) => heardSentence(text)?.in((part) => english.get(part) || part) ?? text

/**
 * Operations answer in different shapes under the same key: `result` may be a list, or an object
 * with `msg` or `KeyID`. The intersection lets each test read the one it expects without casting.
 */
interface Found {
  result: Record<string, string>[] & { msg: Record<string, string>[]; KeyID: string }
  result1: Record<string, string>[]
  data: Record<string, string>[]
}

async function call(person: string, name: string, values: Record<string, string> = {}): Promise<Found> {
  return hear((await ask(name, values, signIn(person))).json<Found>())
}

it('tells everybody of an approval in their language, and of earlier ones as they were stored', async () => {
  const head = JSON.stringify({ ddate: '2026/03/02', cperson: '邓涛', itotal: 12000 })
  const body = JSON.stringify({ request_lines: [{ cproduct: 'P0102' }] })
  const saved = await call('dengtao', 'sysrun_savevodata', { vo: 'request', head, body })
  const key = saved.result.KeyID
  const number = String(db.one('select ccode from vo_request where keyid = ?', key)?.ccode)
  // This wording differs from what the server writes now, and it is stored as plain text. It must
  // reach the reader unchanged, since only sentences that can be taken apart again are translated.
  const earlier = `邓涛提交了采购申请 ${number}，请查看`
  db.run(
    "insert into web_messages (person, title, body, created) values ('huangbo', '知会事项', ?, ?)",
    earlier,
    new Date().toISOString(),
  )

  // Submitting comes after the insert above, so the server's own message is the newer one and is
  // expected first.
  await call('dengtao', 'sysrun_flowcommit', { vo: 'request', key, comtype: '1', formid: 'request' })
  const chinese = `邓涛提交了采购申请 ${number}，等待你审批`
  const translated = `邓涛 submitted ${english.get('采购申请')} ${number} for your approval`
  const notices = (await call('huangbo', 'sysrun_getwebmsg')).result.msg
  const onPhone = (await call('huangbo', 'sysrun_getappmsg', { code: 'huangbo', page: '1' })).result
  const listed = (
    await call('huangbo', 'sysrun_getvolistdata', { typeid: 'my_message_list', selfields: 'body' })
  ).data
  // The same two messages are read in three ways. The first list comes oldest first and is
  // reversed to compare with the others.
  for (const bodies of [
    notices.map(({ msg }) => msg).reverse(),
    onPhone.map(({ cmsg }) => cmsg),
    listed.map((row) => row.body),
  ]) {
    const told = bodies.filter((text = '') => text.includes(number))
    expect(told).toEqual([chinese, earlier])
    expect(told.map((text = '') => inEnglish(text))).toEqual([translated, earlier])
  }

  const run = String(db.one('select max(id) as id from flow_runs')?.id)
  const urging = { voucherno: 'request', key, version: run, nodeid: 'head', veryoper: 'huangbo', level: 'h' }
  await call('dengtao', 'saveflowmsg', { ...urging, msg: cipher.encode('客户在等') })
  // Six parts joined by "^": model, record key, node, run, kind of task and an empty last one.
  const info = `request^${key}^head^${run}^sp^`
  await call('huangbo', 'sysrun_flowvery', { info, ispass: '0', memo: '太贵' })
  const { result1: log } = await call('dengtao', 'sysrun_getapprove', { vo: 'request', version: run })
  // Each pair holds the stored memo and its English form. Names and what people typed, such as 太贵,
  // stay as written; only the words around them change.
  expect(log.map(({ cmemo = '' }) => [cmemo, inEnglish(cmemo)])).toEqual([
    ['邓涛提交', '邓涛 submitted it'],
    ['邓涛向黄柏催办：客户在等', '邓涛 reminded 黄柏: 客户在等'],
    ['黄柏驳回：太贵', '黄柏 rejected it: 太贵'],
  ])
  // Here the person stands in a column of their own, so the memo doesn't begin with the name as it
  // does in the approval log above.
  const { result: history } = await call('dengtao', 'sysrun_volog', { keyid: key })
  expect(history.map(({ cmemo, copername }) => `${copername} ${cmemo}`)).toContain('黄柏 驳回：太贵')
})

it('finds work and messages by what their readers see, in any language', async () => {
  const head = JSON.stringify({ ddate: '2026/03/02', cperson: '邓涛', itotal: 12000, creason: 'Élodie' })
  const body = JSON.stringify({ request_lines: [{ cproduct: 'P0102' }] })
  const { KeyID: key } = (await call('dengtao', 'sysrun_savevodata', { vo: 'request', head, body })).result
  await call('dengtao', 'sysrun_flowcommit', { vo: 'request', key, comtype: '1', formid: 'request' })
  // As an earlier version has stored it.
  db.run("update flow_runs set said = '' where record_key = ?", key)
  // Both the emptied `said` and this missing row have to be in place before `takeCompany` runs, so
  // that the searches below meet a run that has gone through it and not one fresh from submitting.
  db.run("delete from taken_files where path = 'titles in pieces'")
  takeCompany(db, new Date())

  const number = String(db.one('select ccode from vo_request where keyid = ?', key)?.ccode)
  // Takes the operation and the name of its filter first and the sought text later, so that the
  // table below can hold ready-made searches.
  const filtered = (name: string, filter: string) => async (sought: string) => {
    const sent = { pagenum: '1', filter: JSON.stringify({ [filter]: sought }) }
    return (await call('huangbo', name, sent)).result.map(({ cvoucherid }) => cvoucherid)
  }
  const inbox = async (memo: string) => {
    const { result } = await call('huangbo', 'sysrun_getmywork', { verytype: 'sp', all: '0', memo })
    return (result as unknown as { children: Record<string, string>[] }).children.map(({ keyid }) => keyid)
  }
  // Messages carry no record key here, so one that mentions the record's number counts as a hit
  // for the key.
  const messages = async (cmsg: string) => {
    const { result } = await call('huangbo', 'sysrun_getappmsg', { code: 'huangbo', page: '1', cmsg })
    return result.map((message) => (message.cmsg?.includes(number) ? key : ''))
  }
  const done = async (memo: string) => {
    const { result } = await call('huangbo', 'sysrun_jwspdata', { bdate: '', edate: '', memo })
    return result.map(({ cvoucherid }) => cvoucherid)
  }
  const title = `${english.get('采购申请')?.toLowerCase()} ${number}`
  // The amount 12000 is found with and without its separator, and "élodie" finds "Élodie". The
  // words of a search are matched apart: "提交 " and the number are not neighbours in the message,
  // where 了采购申请 stands between them.
  for (const [find, ...texts] of [
    [filtered('sysrun_mywork', 'des'), '12000', '12,000', 'élodie'],
    [filtered('sysrun_mywork', 'title'), number, title],
    [inbox, title, '12000'],
    [messages, `submitted ${number}`, `提交 ${number}`],
  ] as const)
    for (const text of texts) expect(await find(text), text).toContain(key)
  // One more than the stored amount finds nothing, which shows that the filter is really applied.
  expect(await filtered('sysrun_mywork', 'des')('12001')).toEqual([])

  const run = String(db.one('select max(id) as id from flow_runs')?.id)
  const info = `request^${key}^head^${run}^sp^`
  await call('huangbo', 'sysrun_flowvery', { info, ispass: '0', memo: 'Élan' })
  // Only a decided task is listed here, hence the rejection first. One search may draw on several
  // texts at once: the approver's memo with the number, or the reason with the amount.
  for (const text of [title, `élan ${number}`, 'élodie 12,000']) expect(await done(text), text).toEqual([key])
})

it('calls a task like the form that it opens', async () => {
  const datasets = [{ kind: 'datamodel', code: 'request', model: 'request' }] as const
  // The form has its own title but keeps its data in the request model, so the run's title tells
  // which of the two names was taken.
  storeFormFile(db, 'repair', { title: '维修申请', datasets: [...datasets], design: { form: {}, list: [] } })
  const head = JSON.stringify({ ddate: '2026/03/02', cperson: '邓涛', itotal: 12000 })
  const body = JSON.stringify({ request_lines: [{ cproduct: 'P0102' }] })
  const { result } = await call('dengtao', 'sysrun_savevodata', { vo: 'request', head, body })
  const { KeyID: key } = result
  await call('dengtao', 'sysrun_flowcommit', { vo: 'request', key, comtype: '1', formid: 'repair' })
  const title = db.value<string>('select title from flow_runs where record_key = ?', key)
  expect(title).toMatch(/^维修申请 /)
})

it('tells approvers what forms show, and nothing that only a form can', async () => {
  const rows = { bremote: '1', valuename: 'code', labelname: 'name' }
  // Both forms below know the value "sh" under different labels, so the label in the summary shows
  // which form was asked.
  const city = (label: string) => ({
    type: 'select',
    field: 'ccity',
    options: { options: [{ value: 'sh', label }] },
  })
  storeFormFile(db, 'pick_up', {
    title: '自提',
    datasets: [{ kind: 'datamodel', code: 'order', model: 'order' }],
    design: { form: {}, list: [city('上海门店')] },
  })
  storeFormFile(db, 'delivery', {
    title: '送货',
    datasets: [
      { kind: 'datamodel', code: 'order', model: 'order' },
      { kind: 'userdef', code: 'depots', sql: ["select 7 as code, '七号仓库' as name"] },
      { kind: 'refer', code: 'people', refer: 'person' },
    ],
    design: {
      form: {},
      list: [
        city('上海'),
        { type: 'select', field: 'cphone', options: { ...rows, datasource: 'depots' } },
        {
          type: 'select',
          field: 'ccontact',
          options: { ...rows, datasource: 'people', valuename: 'ccode', labelname: 'cname' },
        },
        { type: 'cascader', field: 'caddress' },
        { type: 'richtext', field: 'cmemo', title: '交货要求' },
        { type: 'upload', field: 'csalesname' },
      ],
    },
  })
  // Nine values go in, but seven are told: the image data and the uploaded file's id say nothing
  // to a reader. The cascader's JSON list becomes "东部 / 江苏", and the rich text loses its tags and
  // picture, while its paragraphs become lines.
  const values = {
    cservices: 'install,recycle',
    burgent: 1,
    ccity: 'sh',
    cphone: '7',
    ccontact: 'dengtao',
    caddress: '["东部","江苏"]',
    cmemo: '<p>1 &lt; 2</p><p><b>急</b><img src="data:image/png;base64,AA=="></p>',
    csales: 'data:image/png;base64,AA==',
    csalesname: 'b7a1c2de-0000-4000-8000-000000000000',
  }
  const model = findModel(db, 'order')
  const { summary } = model
  // The summary is changed on the model object itself, which `recordDescriber` is expected to find
  // again through `db`. It is put back even when an expectation fails, so later tests see the
  // model as it was.
  onTestFinished(() => void Object.assign(model, { summary }))
  const names = Object.keys(values)
  model.summary = names
  const cvoucherid = String(db.one('select keyid from vo_order limit 1')?.keyid)
  db.run(
    `update vo_order set ${names.map((name) => `${name} = ?`).join()} where keyid = ?`,
    ...Object.values(values),
    cvoucherid,
  )
  // `cformid` picks the delivery form, so "sh" has to read 上海 and not 上海门店.
  const item = { cvoucherno: 'order', cvoucherid, cformid: 'delivery' }
  const user = { code: 'zhangwei', name: '', rights: ['user' as const], company: '' }
  const told = String((await recordDescriber({ db, user }, [item]))(item)?.summary)
  expect(told).toContain('，交货要求：1 < 2')
  // Parts are split at "，" and then at "：", so no test value may contain either character. They
  // come in the order of `names`.
  expect(told.split('，').map((part) => part.split('：')[1])).toEqual([
    '上门安装、旧物回收',
    '是',
    '上海',
    '七号仓库',
    '邓涛',
    '东部 / 江苏',
    '1 < 2\n急',
  ])
})
