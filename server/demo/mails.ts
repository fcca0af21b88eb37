import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { copyFile, mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Db } from '../core/database'
import { fileStore } from '../files/store'
import { addFiles } from '../mail/attachments'
import { mailboxOf } from '../mail/played-server'
import { addMail, type Folder } from '../mail/store'
import { withTexts, type NamedText } from '../mail/texts'
import { readDemoFile } from './files'

interface DemoMail {
  owner: string
  folder: Folder
  hoursAgo: number
  read?: boolean
  /** An address, or "[code]name" in internal mail. */
  from: string
  fromName?: string
  to: string
  copies?: string
  title: string
  /** The lines of the HTML. "{desk.png}" stands for the picture. */
  content: string[]
  /** Attachments, with the files that hold them here. */
  files?: { name: string; file: string }[]
}

interface DemoMails {
  /** People who have an account at the demo company's own mail server. */
  accounts: string[]
  mails: DemoMail[]
}

const source = 'mail/mails.json'
const pathOf = (file: string) => fileURLToPath(new URL(`mail/${file}`, import.meta.url))

/** Gives the demo company's people some mails, once: in their folders, and one that waits to be fetched. */
export async function fillMails(db: Db, dataFolder: string, now: Date): Promise<void> {
  if (db.has('select 1 from taken_files where path = ?', source)) return
  const { accounts, mails } = readDemoFile<DemoMails>(source)
  const store = fileStore(join(dataFolder, 'files'))
  const attachments = await Promise.all(
    mails.map(({ files = [] }) =>
      Promise.all(
        files.map(async ({ name, file }) => {
          // Not received as uploads are: a nearly full disk refuses those, and the server has to start all the same.
          const copy = join(dataFolder, randomUUID())
          await copyFile(pathOf(file), copy)
          return { name, ...(await store.keep(copy, name)) }
        }),
      ),
    ),
  )
  const mailbox = mailboxOf({ dataFolder }, 'sunyue@example.com')
  await mkdir(mailbox, { recursive: true })
  await copyFile(pathOf('waiting.eml'), join(mailbox, '1.eml'))

  const contents = mails.map(({ content }) => content.join('\n').replace('{desk.png}', pictureText))
  const addAll = (texts: NamedText[]) => {
    db.run('insert into taken_files (path) values (?)', source)
    for (const person of accounts) addAccount(db, person)
    mails.forEach((mail, place) => {
      const id = randomUUID()
      const isInternal = mail.from.startsWith('[')
      addMail(db, {
        id,
        owner: mail.owner,
        folder: mail.folder,
        internal: Number(isInternal),
        sender: mail.from,
        sender_name: mail.fromName ?? '',
        recipients: mail.to,
        copies: mail.copies ?? '',
        title: mail.title,
        account: isInternal ? '' : `${mail.owner}@example.com`,
        time: new Date(now.getTime() - mail.hoursAgo * 3_600_000).toISOString(),
        read: Number(mail.read ?? false),
        ...texts[place],
      })
      addFiles(db, { id, owner: mail.owner }, attachments[place] ?? [], now)
    })
  }
  await withTexts(db, contents, (texts) => db.transaction(() => addAll(texts)))
}

const pictureText = () => `data:image/png;base64,${readFileSync(pathOf('desk.png'), 'base64')}`

function addAccount(db: Db, person: string): void {
  db.run(
    `insert or ignore into mail_accounts (id, owner, email, is_default, fetch_host, fetch_ssl, fetch_port,
       send_host, send_ssl, send_port)
     select ?, code, email, 1, 'imap.example.com', 1, 993, 'smtp.example.com', 1, 465 from people where code = ?`,
    randomUUID(),
    person,
  )
}
