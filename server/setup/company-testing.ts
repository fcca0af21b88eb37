import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { onTestFinished } from 'vitest'
import type { FormDesign } from '../../common/design'
import { openCompany } from '../company/company'
import type { Db } from '../core/database'
import { rereadForm } from '../rights/stored-forms'
import { checkSources } from './check-sources'
import { companyIn } from './company-in'
import { prepareCompany } from './prepare'

export type TestFolder = ReturnType<typeof newFolder>

/** A company's folder whose files a test writes and changes, with a database that outlives its starts. */
export function newFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'company-'))
  onTestFinished(() => {
    rmSync(folder, { recursive: true })
  })
  const start = () => {
    const company = companyIn(folder)
    const db = openCompany(join(folder, 'data'), company)
    checkSources(db)
    return { company, db }
  }
  const write = (contents: Record<string, unknown>) => {
    for (const [path, content] of Object.entries(contents)) {
      mkdirSync(dirname(join(folder, path)), { recursive: true })
      writeFileSync(join(folder, path), typeof content === 'string' ? content : JSON.stringify(content))
    }
  }
  const made = {
    folder,
    /** What the last start has told of people and departments. */
    news: [] as string[],
    write,
    remove(path: string) {
      rmSync(join(folder, path), { recursive: true })
    },
    /** Changes the content of a JSON file. */
    edit<Content>(path: string, change: (content: Content) => void) {
      const content = JSON.parse(readFileSync(join(folder, path), 'utf8')) as Content
      change(content)
      write({ [path]: content })
    },
    start,
    /** A start that also takes the company in, as each one of the server does. */
    async restart(now = new Date()) {
      const { db } = start()
      made.news = (await prepareCompany(db, '', now)).news
      return db
    },
  }
  return made
}

/** The same with the files of the odd company. */
export function oddFolder(): TestFolder {
  const made = newFolder()
  cpSync(fileURLToPath(new URL('../odd-company', import.meta.url)), made.folder, { recursive: true })
  return made
}

/** Saves a form as its designer does, so that it follows its files no more. */
export function saveDesign(db: Db, id: string, change?: (design: FormDesign) => void): void {
  const design = JSON.parse(String(db.one('select design from forms where id = ?', id)?.design)) as FormDesign
  change?.(design)
  db.run(
    "update forms set design = ?, saver = 'ada', stamp = stamp + 1 where id = ?",
    JSON.stringify(design),
    id,
  )
  rereadForm(db, id)
}
