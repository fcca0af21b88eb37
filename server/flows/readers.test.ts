import { afterAll, expect, it } from 'vitest'
import { hear, heardSentence } from '../../common/heard'
import { startTestServer } from '../testing'

const { db, ask, signIn, stop } = startTestServer()
afterAll(stop)

const english = new Map(
  db
    .all("select source, translation from translations where lang = 'clang1'")
    .map(({ source, translation }) => [String(source), String(translation)]),
)
/** A stored text as its reader gets it in English. */
const inEnglish = (text: string) => heardSentence(text)?.in((part) => english.get(part) || part) ?? text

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
  const earlier = `邓涛提交了采购申请 ${number}，请查看`
  db.run(
    "insert into web_messages (person, title, body, created) values ('huangbo', '知会事项', ?, ?)",
    earlier,
    new Date().toISOString(),
  )

  await call('dengtao', 'sysrun_flowcommit', { vo: 'request', key, comtype: '1', formid: 'request' })
  const chinese = `邓涛提交了采购申请 ${number}，等待你审批`
  const translated = `邓涛 submitted ${english.get('采购申请')} ${number} for your approval`
  const notices = (await call('huangbo', 'sysrun_getwebmsg')).result.msg
  const onPhone = (await call('huangbo', 'sysrun_getappmsg', { code: 'huangbo', page: '1' })).result
  const listed = (
    await call('huangbo', 'sysrun_getvolistdata', { typeid: 'my_message_list', selfields: 'body' })
  ).data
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
  const info = `request^${key}^head^${run}^sp^`
  await call('huangbo', 'sysrun_flowvery', { info, ispass: '0', memo: '太贵' })
  const { result1: log } = await call('dengtao', 'sysrun_getapprove', { vo: 'request', version: run })
  expect(log.map(({ cmemo = '' }) => [cmemo, inEnglish(cmemo)])).toEqual([
    ['邓涛提交', '邓涛 submitted it'],
    ['黄柏驳回：太贵', '黄柏 rejected it: 太贵'],
  ])
  const { result: history } = await call('dengtao', 'sysrun_volog', { keyid: key })
  expect(history.map(({ cmemo, copername }) => `${copername} ${cmemo}`)).toContain('黄柏 驳回：太贵')
})
