import type { DateKind } from '@common/read-date'
import { writtenDates } from '@common/written'
import { today } from '@/kit/today'
import { getLang } from '@/lib/translation'

/** The list of formats holds some for numbers, which say nothing about a date. */
export function patternOf(kind: DateKind, formatter: string): string {
  return (formatter.includes('#') ? '' : formatter) || writtenDates[kind]
}

const picks = { 今天: 0, 昨天: 1, 前天: 2, 三天前: 3, 一周前: 7, 两周前: 14, '30天前': 30 }

export function quickPicks(): { text: string; value: Date }[] {
  return Object.entries(picks).map(([text, days]) => {
    const value = today()
    value.setDate(value.getDate() - days)
    return { text: getLang(text), value }
  })
}
