/*
 * Sends SIGTERM to the mail worker, first during a fetch and then between two tasks. The real fork
 * is wrapped so that child processes are noted in a list, from which workers picks those started
 * with "mail-worker" in their arguments.
 */
import type { ChildProcess, fork } from 'node:child_process'
import { afterAll, expect, it, vi } from 'vitest'
import { fillMails } from '../demo/mails'
import { startTestServer } from '../testing'
import { mailUser } from './testing'

/**
 * vi.mock runs before the imports, so the list it fills has to be hoisted as well.
 */
const started = vi.hoisted(() => [] as ChildProcess[])
vi.mock('node:child_process', async (original) => {
  const real = await original<{ fork: typeof fork }>()
  const note = (...given: Parameters<typeof fork>) => {
    const child = real.fork(...given)
    started.push(child)
    return child
  }
  return { ...real, fork: note }
})
const workers = () =>
  started.filter(({ spawnargs }) => spawnargs.some((text) => text.includes('mail-worker')))

const server = startTestServer()
afterAll(() => server.stop())

it('damages no mail when a signal reaches all processes of a server that is stopped', async () => {
  await fillMails(server.db, server.folder, new Date())
  const sunyue = mailUser(server, 'sunyue')
  const before = await sunyue.list('myrec')
  const receiving = sunyue.call('recmail')
  // The process starts some time after the call, and a signal sent earlier would reach nobody.
  await vi.waitFor(() => expect(workers()).toHaveLength(1))
  workers()[0]?.kill('SIGTERM')
  expect(await receiving).toMatchObject({ bsuc: false })
  expect(await sunyue.list('myrec')).toEqual(before)
  expect(await sunyue.call('recmail')).toMatchObject({ bsuc: true })
  // The mail that the broken fetch left waiting has come, once.
  expect(await sunyue.list('myrec')).toHaveLength(before.length + 1)

  // What is under way goes on, as in the server itself.
  workers()[1]?.kill('SIGTERM')
  const mail = sunyue.mail({ innermail: '0', mailfrom: 'sunyue@example.com', mailto: 'kunde@firma.test' })
  expect(await sunyue.write('sendmail', mail)).toMatchObject({ bsuc: true })
  // The retry started the second worker. No third one was needed, so sending got by after the
  // signal without a new process.
  expect(workers()).toHaveLength(2)
})
