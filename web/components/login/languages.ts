import { store } from '@/lib/store'
import { keepTable, setLanguage } from '@/lib/translation'

export interface Language {
  label: string
  code: string
}

const sourceLanguage: Language = { label: '中文', code: 'zh' }

interface TranslationTable {
  langset?: Record<string, string>[]
}

/** Keeps the translation table for the whole client and gives the languages in it. */
export function takeLanguages(table: unknown): Language[] {
  if (!table) return [sourceLanguage]
  keepTable(table)
  const [names] = (table as TranslationTable).langset ?? []
  if (!names) return [sourceLanguage]
  store.set('zolva_langver', JSON.stringify(names.cversion ?? ''))
  const others = Object.entries(names)
    .filter(([name]) => name.startsWith('clangdef'))
    .map(([name, label]) => ({ label, code: name.replace('clangdef', 'clang') }))
  return [sourceLanguage, ...others]
}

/** The language in use, as far as it is known before the table has come. */
export function currentLanguage(): Language {
  const code = store.get('zolva_lang') || sourceLanguage.code
  return { label: store.get('zolva_langname') || sourceLanguage.label, code }
}

export function chooseLanguage({ code, label }: Language): void {
  setLanguage(code)
  store.set('zolva_langname', label)
}
