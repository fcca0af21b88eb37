import { createHash } from 'node:crypto'
import type { Db } from '../core/database'
import { operation, reply, type CallContext } from '../core/operation'

export const languageOperations = [
  operation('sysrun_getlangver', { right: 'open' }, (_, context) => tableVersion(context)),
  operation('sysrun_date', { right: 'open' }, (_, context) =>
    reply({
      result: context.businessDate,
      result1: context.settings.captcha ? '1' : '0',
      result3: translationTable(context),
    }),
  ),
]

/** Each page asks for the version as it opens; what an administrator changes in the table may wait a minute. */
const versionHolds = 60_000
const versions = new WeakMap<Db, { version: string; until: number }>()

/** Clients keep the table until this changes, so it follows from all that they are sent. */
function tableVersion({ db, now }: Pick<CallContext, 'db' | 'now'>): string {
  const known = versions.get(db)
  if (known && now.getTime() < known.until) return known.version
  const content = [
    db.all('select lang, name from languages order by lang'),
    db.all('select source, lang, translation from translations order by source, lang'),
  ]
  const version = createHash('sha256').update(JSON.stringify(content)).digest('hex').slice(0, 16)
  versions.set(db, { version, until: now.getTime() + versionHolds })
  return version
}

function translationTable(context: Pick<CallContext, 'db' | 'now'>) {
  const { db } = context
  const languages = db.all<{ lang: string; name: string }>('select lang, name from languages order by lang')
  const names = languages.map(({ lang, name }) => [lang.replace('clang', 'clangdef'), name])
  const texts = new Map<string, Record<string, string>>()
  for (const { source, lang, translation } of db.all<{ source: string; lang: string; translation: string }>(
    'select source, lang, translation from translations order by source',
  )) {
    const row = texts.get(source) ?? { cdes: source }
    row[lang] = translation
    texts.set(source, row)
  }
  return {
    langset: [{ ...Object.fromEntries(names), cversion: tableVersion(context) }],
    langinfo: [...texts.values()],
  }
}
