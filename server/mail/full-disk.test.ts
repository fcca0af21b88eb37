/*
 * Checks what the server still does when the disk has no free space. A replaced `statfs` reports
 * the space in `disk`, which the tests change as they go, so they depend on their order.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { fillMails } from '../demo/mails'
import { startTestServer } from '../testing'
import { mailUser } from './testing'

/**
 * Hoisted because `vi.mock` is moved above the imports and its factory needs this object. With
 * blocks of one byte, `bavail` is the free space in bytes.
 */
const disk = vi.hoisted(() => ({ bavail: 0, bsize: 1 }))
vi.mock('node:fs/promises', async (original) => ({
  ...(await original<object>()),
  statfs: () => Promise.resolve(disk),
}))

const server = startTestServer()
afterAll(() => server.stop())

it('refuses new entries on a full disk, and lets people sign in and delete', async () => {
  const clerk = server.signIn('sunyue')
  const head = { ccode: 'NEW1', cname: '新客户', cmemo: '注'.repeat(500) }
  const save = async () => {
    const answer = await server.ask(
      'sysrun_savevodata',
      { vo: 'customer', head: JSON.stringify(head) },
      clerk,
    )
    return answer.json<{ msg: string; result: { KeyID: string } }>()
  }
  disk.bavail = 1e12
  const { KeyID: key } = (await save()).result
  disk.bavail = 0
  expect((await save()).msg).toContain('磁盘空间不足')
  const deleted = await server.ask('sysrun_deletevo', { vo: 'customer', key }, server.signIn('admin'))
  expect(deleted.json()).toMatchObject({ bsuc: true })
})

// The first test leaves `bavail` at 0, and the first `recmail` here relies on that.
it('starts on a full disk, and leaves mails where they are until there is room', async () => {
  await fillMails(server.db, server.folder, new Date())
  const sunyue = mailUser(server, 'sunyue')
  const before = (await sunyue.list('myrec')).length
  expect(before).toBeGreaterThan(0)

  expect((await sunyue.call('recmail')).msg).toContain('磁盘空间不足')
  disk.bavail = 1e12
  expect(await sunyue.call('recmail')).toMatchObject({ bsuc: true })
  // The refused attempt has lost nothing: the mail arrives with the next one, and once.
  expect(await sunyue.list('myrec')).toHaveLength(before + 1)
})
