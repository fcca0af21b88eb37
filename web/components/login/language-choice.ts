import { reactive } from 'vue'
import { getLang } from '@/lib/translation'
import { chooseLanguage, currentLanguage, takeLanguages } from './languages'

/** The language of a sign-in form, which is drawn again when another one is chosen, and when the translations have come. */
export function createLanguageChoice() {
  const choice = reactive({
    offered: [currentLanguage()],
    code: currentLanguage().code,
    text: (source: string) => (choice.code && choice.offered ? getLang(source) : source),
    onTable(table: unknown): void {
      choice.offered = takeLanguages(table)
    },
    take(): void {
      const chosen = choice.offered.find(({ code }) => code === choice.code)
      if (chosen) chooseLanguage(chosen)
    },
  })
  return choice
}

export type LanguageChoice = ReturnType<typeof createLanguageChoice>
