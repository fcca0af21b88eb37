/*
 * Serves the translation table together with a version made from its contents, by which clients
 * tell whether theirs is still current. The table is built once per database and kept until
 * something is written to its two tables. Finished replies are kept with it by business date, so
 * repeated requests for a date share one.
 */
import { createHash } from 'node:crypto'
import type { DateReply } from '../../common/wire/frame'
import type { Db } from '../core/database'
import { operation, reply, type Reply } from '../core/operation'
import { SharedReply } from '../core/shared-reply'

export const languageOperations = [
  operation('sysrun_getlangver', { right: 'open' }, (_, { db }) => translationsIn(db).version),
  // Everybody who signs in asks for it, and so may any stranger.
  operation('sysrun_date', { right: 'open' }, (_, { db, businessDate, settings }) => {
    const { table, replies } = translationsIn(db)
    const known = replies.get(businessDate)
    if (known) return known
    const result1 = settings.captcha ? '1' : '0'
    const answer: Reply<DateReply> = reply({ result: businessDate, result1, result3: table })
    const made = new SharedReply(answer)
    // Drops all dates at once instead of the oldest: with ten held, an eleventh empties the map
    // and is then its sole entry.
    if (replies.size >= mostDates) replies.clear()
    replies.set(businessDate, made)
    return made
  }),
]

/** Nearly everybody works under today's date. */
const mostDates = 10

interface Translations {
  /** Clients keep the table until this changes, so it follows from all that they are sent. */
  version: string
  table: object
  /** By business date. */
  replies: Map<string, SharedReply>
}

/**
 * Keyed weakly by database, so a database no longer in use can go along with its table and
 * replies.
 */
const remembered = new WeakMap<Db, Translations & { writes: number }>()

function translationsIn(db: Db): Translations {
  const writes = db.writesTo(['languages', 'translations'])
  const known = remembered.get(db)
  // An equal count of writes means that nothing has changed. Otherwise a new object takes the
  // place of the old one, whose replies go with it and can't bring outdated texts.
  if (known?.writes === writes) return known
  const read = { ...readTranslations(db), writes }
  remembered.set(db, read)
  return read
}

function readTranslations(db: Db): Translations {
  const languages = db.all<{ lang: string; name: string }>('select lang, name from languages order by lang')
  // A language clang1 becomes clangdef1, which keeps the names of languages apart from the columns
  // of texts.
  const names = Object.fromEntries(
    languages.map(({ lang, name }) => [lang.replace('clang', 'clangdef'), name]),
  )
  const texts = new Map<string, Record<string, string>>()
  for (const { source, lang, translation } of db.all<{ source: string; lang: string; translation: string }>(
    'select source, lang, translation from translations order by source, lang',
  )) {
    // The rows of one source text are gathered in a single object: `cdes` holds the source, and
    // each language adds its column.
    const row = texts.get(source) ?? { cdes: source }
    row[lang] = translation
    texts.set(source, row)
  }
  const langinfo = [...texts.values()]
  // Both queries are sorted, so the same contents give the same version, also after a restart. The
  // first 16 hex digits of the hash are kept.
  const version = createHash('sha256')
    .update(JSON.stringify([names, langinfo]))
    .digest('hex')
    .slice(0, 16)
  // The version joins the names after hashing, as it can't be part of what it is made from.
  return { version, table: { langset: [{ ...names, cversion: version }], langinfo }, replies: new Map() }
}
