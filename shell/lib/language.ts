import { ref } from 'vue'
import { getasync, succeeded } from './server'
import { store, stored, storedJson } from './storage'

interface Table {
  langset: Record<string, string>[]
  langinfo: Record<string, string>[]
}

const language = ref(stored('zolva_lang'))
const texts = ref(readTexts())

function readTable(): Table {
  return { langset: [], langinfo: [], ...storedJson<Partial<Table>>('zolva_langdata', {}) }
}

/** Of several rows for one text the first counts. */
function readTexts(): Map<string, Record<string, string>> {
  return new Map(
    readTable()
      .langinfo.map((row): [string, typeof row] => [row.cdes ?? '', row])
      .reverse(),
  )
}

/** The text in the user's language, or itself. Pages that show it follow a change of language. */
export function getLang(text: string): string {
  return (language.value && texts.value.get(text)?.[language.value]) || text
}

export function setLanguage(code: string): void {
  store('zolva_lang', code)
  language.value = code
}

/** The first row lists the languages. */
export const languages = (): Record<string, string>[] => readTable().langset

/** Fetches the translations when the server has newer ones. */
export async function getLangData(): Promise<void> {
  const version = await getasync<string>('sysrun_getlangver')
  if (!succeeded(version) || String(version.result) === stored('zolva_langver')) return
  const { result3, ...reply } = await getasync('sysrun_date')
  if (!succeeded(reply) || !result3) return
  store('zolva_langdata', JSON.stringify(result3))
  store('zolva_langver', String(version.result))
  texts.value = readTexts()
}
