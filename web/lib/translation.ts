import { heardSentence, translated } from '@common/heard'
import { isRefused, type OpReply } from '@common/reply'
import type { Words } from '@common/sentence'
import { words as kitWords } from '@/kit/words'
import { callOperation } from './request/operation'
import { store } from './store'

type TextRow = Record<string, string>

/** The table as the server sends it: languages with their names, and one row for each translated text. */
interface LangData {
  langset?: TextRow[]
  langinfo?: TextRow[]
}

/** Rows by their Chinese source text. */
let rows: Map<string, TextRow> | undefined
/** The codes of the languages that texts are translated into. */
let languages: string[] = []
/** What was looked up keeps its answer until the page reloads, also when a new table arrives meanwhile. */
const found = new Map<string, TextRow | undefined>()

/** The user reads the language that all texts are written in. */
export function isChinese(): boolean {
  return ['', 'zh'].includes(store.get('zolva_lang'))
}

/** In which language the browser writes dates. */
export const dateLocale = (): string => (isChinese() ? 'zh-CN' : 'en')

/** Another language: the page says so to screen readers, and to whatever else asks it. */
export function setLanguage(code: unknown): void {
  store.set('zolva_lang', code)
  document.documentElement.lang = dateLocale()
}

/** A text in the current language, or the text itself when there is no translation. See `translated` for the context. */
export function getLang(words: Words, context = ''): string {
  return isChinese() ? String(words) : translated(words, translationOf, context)
}

/** A text that somebody may have typed. It is only translated when the server has written it, and told its pieces. */
export const getSaid = (text: string): string => (heardSentence(text) ? getLang(text) : text)

Object.assign(kitWords, { isChinese, translate: (text: string) => getLang(text) })

function translationOf(text: string): string | undefined {
  rows ??= readStoredTable()
  // On a first visit the table is still on its way: there is no answer to keep yet.
  if (!rows) return undefined
  if (!found.has(text)) found.set(text, rows.get(text) ?? rowWithStatus(text))
  const translation = found.get(text)?.[store.get('zolva_lang')]
  return translation?.trim() && translation
}

/** Failures end with the status that was answered: "… (502)". */
function rowWithStatus(text: string): TextRow | undefined {
  const [, failure = '', status = ''] = /^(.+)( \(\d{3}\))$/.exec(text) ?? []
  const row = rows?.get(failure)
  return (
    row && Object.fromEntries(Object.entries(row).map(([lang, translated]) => [lang, translated + status]))
  )
}

/** A text in every language, the one that it is written in first: files may come from people who read another one. */
export function inEveryLanguage(text: string): string[] {
  rows ??= readStoredTable()
  const row = rows?.get(text)
  return [text, ...languages.map((lang) => row?.[lang]?.trim() || text)]
}

/** Several names in a row, "a、b" or "a, b", each as it is given. */
export const listed = (names: readonly string[]): string => names.join(getLang('、'))

/** A text with places for parts, for templates that draw those themselves: "从{0}到{1}" gives "从", 0, "到" and 1. */
export const getPieces = (text: string, context = ''): (string | number)[] =>
  getLang(text, context)
    .split(/\{(\d)\}/)
    .map((piece, place) => (place % 2 ? Number(piece) : piece))
    .filter((piece) => piece !== '')

/** Texts that make one phrase, with the spaces that other languages set between them. */
export function getPhrase(...texts: string[]): string {
  return texts.map((text) => getLang(text)).join(isChinese() ? '' : ' ')
}

let updating: Promise<void> | undefined

/** Brings the stored translation table up to date when the server has a newer one. */
export function getLangData(): Promise<void> {
  updating ??= updateTable().finally(() => (updating = undefined))
  return updating
}

async function updateTable(): Promise<void> {
  const version = await callOperation('sysrun_getlangver')
  if (isRefused(version) || String(version.result ?? '') === storedVersion()) return
  const table: OpReply = await callOperation('sysrun_date')
  if (isRefused(table) || !table.result3) return
  keepTable(table.result3)
  store.set('zolva_langver', version.result)
}

/** How long a page waits for its first translations before it shows itself without them. */
const patience = 3000

/** Whoever reads another language waits for its table once, at the first visit. */
export async function firstTranslations(): Promise<void> {
  if (isChinese() || store.get('zolva_langdata')) return
  // It is asked for again once the page is there.
  const table = getLangData().catch(() => undefined)
  await Promise.race([table, new Promise((given) => setTimeout(given, patience))])
}

/** Stores another table for the whole client. */
export function keepTable(table: unknown): void {
  store.set('zolva_langdata', table)
  rows = undefined
}

/** The sign-in page stores the version as JSON text, so it may stand in quotes. */
function storedVersion(): string {
  return store.get('zolva_langver').replace(/^"(.*)"$/, '$1')
}

function readStoredTable(): Map<string, TextRow> | undefined {
  const stored = store.get('zolva_langdata')
  if (!stored) return undefined
  try {
    return indexRows(JSON.parse(stored) as LangData)
  } catch {
    return new Map()
  }
}

function indexRows({ langset = [], langinfo = [] }: LangData): Map<string, TextRow> {
  languages = Object.keys(langset[0] ?? {}).flatMap((name) =>
    /^clangdef\d+$/.test(name) ? name.replace('def', '') : [],
  )
  const index = new Map<string, TextRow>()
  for (const row of langinfo) {
    if (row.cdes && !index.has(row.cdes)) index.set(row.cdes, row)
  }
  return index
}
