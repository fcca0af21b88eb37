import { heardSentence, translated } from '@common/heard'
import type { Words } from '@common/sentence'
import { computed, ref, shallowRef } from 'vue'
import { device } from '@shell/device'
import { getasync, succeeded } from './server'
import { store, stored, storedJson } from './storage'

interface Table {
  langset: Record<string, string>[]
  langinfo: Record<string, string>[]
}

const chosen = ref(stored('zolva_lang'))
const table = shallowRef(readTable())

function readTable(): Table {
  return { langset: [], langinfo: [], ...storedJson<Partial<Table>>('zolva_langdata', {}) }
}

/** Of several rows for one text the first counts. */
const texts = computed(
  () => new Map(table.value.langinfo.map((row): [string, typeof row] => [row.cdes ?? '', row]).reverse()),
)

/** The code of the language in use. Until somebody chooses one, the app speaks Chinese to Chinese phones, else English. */
export const language = computed(() => chosen.value || (speaksChinese() ? 'zh' : english()))

const speaksChinese = () => /^zh\b/i.test(device.phone.language)

/** Companies name their languages themselves, and may have no English. */
function english(): string {
  const names = Object.entries(languages()[0] ?? {})
  return names.find(([, name]) => /^english/i.test(name))?.[0].replace('def', '') ?? 'zh'
}

/** The text in the user's language, or itself, as in the web client. Pages that show it follow a change of language. */
export function getLang(words: Words, context = ''): string {
  return translated(words, translationOf, context)
}

/** A text that somebody may have typed. It is only translated when the server has written it, and told its pieces. */
export const getSaid = (text: string): string => (heardSentence(text) ? getLang(text) : text)

const translationOf = (text: string) => texts.value.get(text)?.[language.value]

/** How long the first page waits for its texts before it shows itself without them. */
const patience = 3000

/** Whoever reads another language than Chinese waits for the table once, at the first start. */
export async function firstTranslations(): Promise<void> {
  const isChinese = chosen.value ? chosen.value === 'zh' : speaksChinese()
  if (isChinese || table.value.langinfo.length) return
  await Promise.race([getLangData(), new Promise<void>((given) => device.clock.after(patience, given))])
}

export function setLanguage(code: string): void {
  store('zolva_lang', code)
  chosen.value = code
}

/** The first row lists the languages. */
export const languages = (): Record<string, string>[] => table.value.langset

/** Fetches the translations when the server has newer ones. */
export async function getLangData(): Promise<void> {
  const version = await getasync('sysrun_getlangver')
  if (!succeeded(version) || String(version.result) === stored('zolva_langver')) return
  const { result3, ...reply } = await getasync('sysrun_date')
  if (!succeeded(reply) || !result3) return
  store('zolva_langdata', JSON.stringify(result3))
  store('zolva_langver', String(version.result))
  table.value = readTable()
}
