/**
 * The mail server of the demo company, played by this one. A mailbox is a folder of mails in the form in which they
 * travel, named by their numbers.
 */
import { constants } from 'node:fs'
import { copyFile, mkdir, open, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { foldCase } from '../../common/fold-case'
import { say } from '../../common/sentence'
import type { Db } from '../core/database'
import { refuse } from '../core/operation'
import { megabyte } from '../core/quota'
import type { ServerSettings } from '../core/settings'
import type { AccountRow } from './accounts'
import { headLength, identityOf } from './identity'
import type { MailServer, WaitingMail } from './mail-server'

type Place = Pick<ServerSettings, 'dataFolder'>

/** In all mailboxes together: more than anybody tries out. What comes after is refused, as by a real server. */
const mostMails = 10_000
/**
 * Counted over all mailboxes and the outbox together, each copy of a mail on its own.
 */
export const mostMegabytes = 2000

/** Mails arrive one after the other, so that there is room for each. */
let lastArrival: Promise<unknown> = Promise.resolve()

/**
 * Folding the case gives all spellings of an address one folder, and encoding keeps a slash in it
 * from becoming a path.
 */
export const mailboxOf = ({ dataFolder }: Place, address: string) =>
  join(dataFolder, 'mailboxes', encodeURIComponent(foldCase(address)))

const outboxIn = ({ dataFolder }: Place) => join(dataFolder, 'outbox', 'mail')

export const playedServer: MailServer = {
  async send(account, { path, to }, { db, settings }) {
    checkOwner(account, db)
    // Addresses that nobody here has all lead to the one outbox. The set below therefore leaves a
    // single copy there for a mail to three strangers.
    const folders = to.map((address) =>
      isOurs(db, address) ? mailboxOf(settings, address) : outboxIn(settings),
    )
    // Deliveries wait for each other because each first measures the space and then picks the next
    // number. Two at once could both pass the check or choose the same file name.
    const arrival = lastArrival.then(() => deliver(path, [...new Set(folders)], settings))
    // The chain swallows a failure so that later mails still go out; the sender gets it from the
    // await below.
    lastArrival = arrival.catch(() => undefined)
    await arrival
    return { rejected: [] }
  },

  async open(account, { db, settings }) {
    checkOwner(account, db)
    const folder = mailboxOf(settings, account.email)
    const pathOf = (uid: number) => join(folder, `${uid}.eml`)
    // The files keep no mark for mails that were read, so none is reported as such.
    return {
      validity: '1',
      uids: await numbersIn(folder),
      read: [],
      async look(uids) {
        const found: WaitingMail[] = []
        for (const uid of uids) found.push(await lookAt(pathOf(uid), uid))
        return found
      },
      async fetch(mails, target) {
        const copies = mails.map((mail) => ({ ...mail, path: join(target, `${mail.uid}.eml`) }))
        for (const { uid, path } of copies) await copyFile(pathOf(uid), path)
        return { mails: copies }
      },
    }
  },

  async testSending(account, { db }) {
    checkOwner(account, db)
  },
}

/** There are no passwords here, so an address is for the person whom it belongs to, else for the first who has it. */
function checkOwner({ email, owner }: AccountRow, db: Db): void {
  // A person's own address has place 0 and so comes before accounts, which follow by rowid. An
  // address without a holder passes.
  const holder = db.value(
    `select code from (select code, 0 as place from people where lower(email) = lower(?1)
       union all select owner, rowid from mail_accounts where email = ?1)
     order by place`,
    email,
  )
  if (holder && holder !== owner) refuse(say`邮箱 ${email} 属于其他人`)
}

/**
 * The sign before the domain must be @ or a dot: subdomains count, longer names that merely end
 * alike don't.
 */
const isOurs = (db: Db, address: string): boolean =>
  /[@.]example\.com$/i.test(address) &&
  db.has(
    'select 1 from people where lower(email) = lower(?1) union select 1 from mail_accounts where email = ?1',
    address,
  )

async function lookAt(path: string, uid: number): Promise<WaitingMail> {
  const file = await open(path)
  try {
    const { mtime: received, size } = await file.stat()
    const { buffer, bytesRead } = await file.read({ buffer: Buffer.alloc(headLength) })
    // A mail shorter than the buffer would otherwise carry zeros at its end into the identity.
    const head = buffer.subarray(0, bytesRead)
    return { uid, received, size, identity: identityOf({ head, size, received }), isRead: false }
  } finally {
    await file.close()
  }
}

async function numbersIn(folder: string): Promise<number[]> {
  const names = await readdir(folder).catch(() => [])
  // The latest comes first, by number and not by name: 10.eml goes before 9.eml. Delivery relies
  // on this to find the highest.
  return names.map((name) => parseInt(name)).sort((a, b) => b - a)
}

async function deliver(path: string, folders: readonly string[], place: Place): Promise<void> {
  const { size } = await stat(path)
  const sizes = await sizesIn([join(place.dataFolder, 'mailboxes'), outboxIn(place)])
  // Starts with what this mail adds: 5 MB for three folders count as 15. The check comes before
  // any copy, so a refused mail reaches nobody.
  const bytes = sizes.reduce((sum, each) => sum + each, size * folders.length)
  if (sizes.length + folders.length > mostMails || bytes > mostMegabytes * megabyte)
    refuse('邮件没有发送：演示邮件服务器已满')
  for (const folder of folders) {
    await mkdir(folder, { recursive: true })
    const [last = 0] = await numbersIn(folder)
    // After 7.eml comes 8.eml, and an empty folder starts with 1. COPYFILE_EXCL makes the copy
    // fail instead of replacing a mail.
    await copyFile(path, join(folder, `${last + 1}.eml`), constants.COPYFILE_EXCL)
  }
}

async function sizesIn(folders: readonly string[]): Promise<number[]> {
  const sizes: number[] = []
  for (const folder of folders) {
    // Mailboxes lie one level deeper, hence recursive. A folder that doesn't exist yet counts as
    // empty.
    for (const name of await readdir(folder, { recursive: true }).catch(() => [])) {
      if (name.endsWith('.eml')) sizes.push((await stat(join(folder, name))).size)
    }
  }
  return sizes
}
