/*
 * Drives the check-in operations of a started test server through two phones, each signed in as
 * another person. The tests share one database and build on each other: the first closes the shift
 * that the later ones still name, the second expects its check-in to get id 1, and the third reads
 * the newest row. They have to run in the order written. Most requests start from one valid
 * check-in at the office and change a few of its fields.
 */
import { afterAll, expect, test } from 'vitest'
import { timeOf } from '../core/dates'
import { prepareCompany } from '../setup/prepare'
import { startTestServer } from '../testing'
import { createPhone } from './testing'

const password = 'plum-Tree-7'
const server = startTestServer()
await prepareCompany(server.db, password, new Date())
afterAll(server.stop)

const [phone, other] = [createPhone(server), createPhone(server)]
await phone.signIn('sunyue', password)
await other.signIn('ouyang', password)

const groups = await phone.ask('sysrun_getckgroup', { usercode: 'sunyue' })
const [shift] = groups.result1 as Record<string, string>[]
/**
 * Its shift id comes from the groups asked for above, before the first test closes that shift.
 */
const atOffice = {
  ...{ copercode: 'sunyue', cworkcode: 'HQ', ctype: '01', timeid: shift?.bs_checkgrouptime_autoid },
  ...{
    clocktype: 'on',
    ilatitude: '31.2308',
    ilongitude: '121.4741',
    idistance: '12.50',
    caddr: '东湖路 1 号',
  },
}
const send = (name: string, data: object, from = phone) => from.ask(name, { data: JSON.stringify(data) })

test('a check-in belongs to a group of its person and to one of its shifts', async () => {
  expect(groups.result).toMatchObject([{ ccktype: '01', bphoto: '1' }, { ccktype: '02' }])
  expect(groups.result1).toHaveLength(2)
  const check = (changed: object, from = phone) =>
    send('sysrun_verifycheck', { ...atOffice, fileguid: 'x', ...changed }, from)
  // Verifying stores nothing, so the same file key can be used for one check after another.
  expect((await check({})).bsuc).toBe(true)
  expect((await check({ cworkcode: 'OUT', timeid: '', clocktype: '' })).bsuc).toBe(true)
  // One that waited on the phone names the hours of its time, and no new one is offered them.
  server.db.run('update attendance_shifts set closed = 1 where id = ?', atOffice.timeid ?? '')
  expect((await check({})).bsuc).toBe(true)
  expect((await phone.ask('sysrun_getckgroup')).result1).toHaveLength(1)
  // Every entry breaks one rule of an otherwise valid check-in. "north" becomes NaN, which fails
  // the comparison with the largest latitude.
  for (const changed of [
    { copercode: 'zhangwei' },
    { cworkcode: 'nowhere' },
    { timeid: '' },
    { timeid: '99' },
    { clocktype: 'lunch' },
    { ilatitude: 'north' },
    { fileguid: '' },
  ]) {
    expect((await check(changed)).bsuc, JSON.stringify(changed)).toBe(false)
  }
  // Who works for the other company.
  expect((await check({ copercode: 'ouyang' }, other)).msg).toBe('您不在这个考勤分组中')
})

test('it is saved once, with its photos, which are for its maker alone', async () => {
  const data = { ...atOffice, fileguid: 'guid-1', cmsg: '到岗' }
  expect((await send('sysrun_savecheck', data)).msg).toBe('请进行定位拍照')
  expect((await phone.takePhoto('guid-1', 'ouyang')).bsuc).toBe(false)
  expect((await phone.takePhoto('', 'sunyue')).bsuc).toBe(false)
  expect(await phone.takePhoto('guid-1', 'sunyue')).toMatchObject({ bsuc: true })
  // No check-in is saved yet: the photo already filed by another maker is enough to refuse this
  // one.
  expect((await other.takePhoto('guid-1', 'ouyang')).bsuc).toBe(false)
  // The second round finds the stored row and adds none, as the single result below shows.
  for (let tries = 0; tries < 2; tries++) expect((await send('sysrun_savecheck', data)).bsuc).toBe(true)
  const free = { ...atOffice, copercode: 'ouyang', cworkcode: 'OUT', timeid: '', clocktype: '' }
  expect((await send('sysrun_savecheck', { ...free, fileguid: 'guid-1' }, other)).bsuc).toBe(false)

  const { result, result1 } = await phone.ask('sysrun_getcheck', { opercode: 'sunyue' })
  expect(result).toEqual([
    { id: '1', ddate: expect.any(String) as string, caddr: '东湖路 1 号', cmsg: '到岗' },
  ])
  // One photo is expected, so the list turns into a text without commas, "1:" and the stored name.
  const [id, path] = String(result1).split(':')
  expect(id).toBe('1')
  const statusFor = async (from: typeof phone) =>
    (await server.app.inject({ url: `/sysplat/dataget/files/${path}`, headers: from.headers() })).statusCode
  expect([await statusFor(phone), await statusFor(other)]).toEqual([200, 400])
  expect((await phone.ask('sysrun_getcheck', { begin: '2000/01/01', end: '2000/01/31' })).result).toEqual([])
})

test('for a day, one that comes again brings its new remark and further photos', async () => {
  const data = { ...atOffice, fileguid: 'guid-2', cmsg: '到岗' }
  const stored = async () => {
    const { result, result1 } = await phone.ask('sysrun_getcheck')
    const { id, caddr, cmsg } = (result as Record<string, string>[]).at(-1) ?? {}
    // The colon belongs to the prefix: without it, id 1 would also count the photos of id 10.
    return [caddr, cmsg, (result1 as string[]).filter((photo) => photo.startsWith(`${id}:`)).length]
  }
  const first = await phone.takePhoto('guid-2', 'sunyue')
  await send('sysrun_savecheck', data)
  // Its answer was lost, and so was that of a photo.
  await phone.takePhoto('guid-2', 'sunyue')
  await phone.takePhoto('guid-2', 'sunyue', 'another')
  // The remark is replaced, but the new address is ignored: a repeat changes nothing else in the
  // row.
  expect((await send('sysrun_savecheck', { ...data, cmsg: '外出', caddr: '别处' })).bsuc).toBe(true)
  expect(await stored()).toEqual(['东湖路 1 号', '外出', 2])
  const [{ fileid = '' } = {}] = first.result as Record<string, string>[]
  expect((await phone.ask('sysrun_deletefile', { fileid })).msg).toBe('打卡已保存，照片不能修改')

  // An hour past the limit. It counts from the time of receipt, so "created" can stay as it is.
  server.db.run("update check_ins set received = ? where file_key = 'guid-2'", timeOf(hoursAgo(25)))
  expect((await phone.takePhoto('guid-2', 'sunyue', 'late')).bsuc).toBe(false)
  expect((await send('sysrun_savecheck', data)).msg).toMatch('说明不能再修改')
  // An unchanged remark is accepted even now, and the date of 2020 is not looked at, since the
  // stored row is found first.
  expect((await send('sysrun_savecheck', { ...data, cmsg: '外出', ddate: '2020/01/01 08:00:00' })).bsuc).toBe(
    true,
  )
})

/**
 * Has to stand before the table below, which calls it while the module loads. Negative hours lie
 * ahead.
 */
const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000)

test.each([
  ['two days ago', timeOf(hoursAgo(48)), ''],
  ['as the phone writes it', timeOf(hoursAgo(1)).replaceAll('-', '/'), ''],
  ['in the future', timeOf(hoursAgo(-1)), '晚于当前时间'],
  ['too long ago', timeOf(hoursAgo(24 * 8)), '超过 7 天'],
  ['no time', 'yesterday', '打卡时间无效'],
])('a check-in from %s', async (name, ddate, fault) => {
  const data = { ...atOffice, cworkcode: 'OUT', timeid: '', clocktype: '', fileguid: name, ddate }
  // An empty fault matches any message, so it is the row looked up below that tells whether the
  // check-in was accepted.
  for (const operation of ['sysrun_verifycheck', 'sysrun_savecheck'])
    expect((await send(operation, data)).msg ?? '').toMatch(fault)
  const row = server.db.one<{ created: string; received: string }>(
    'select created, received from check_ins where file_key = ?',
    name,
  )
  expect(row?.created).toBe(fault ? undefined : ddate.replaceAll('/', '-'))
  if (row) expect(row.received > row.created).toBe(true)
})
