import { say, type Sentence } from '../../common/sentence'
import { tableOf, type DataModel } from '../company/model'
import type { Db } from '../core/database'
import { quoteName } from '../core/quote-name'
import { refusedTexts } from '../core/refused-texts'
import { formsOf } from '../rights/stored-forms'

/** By field, the form that the texts of a record must have. */
type Patterns = ReadonlyMap<string, string>

function patternsIn(db: Db, form: string): Patterns {
  const { inputs = [] } = formsOf(db).get(form)?.uses ?? {}
  const asked = inputs.filter(({ isOpen, isReachable }) => isOpen && isReachable)
  return new Map(asked.flatMap(({ field, pattern }) => (pattern ? [[field, pattern]] : [])))
}

/** For whoever changes a form: how many records it refuses from then on, also where people change something else in them. */
export function refusedRecords(db: Db, model: DataModel, form: string): () => Sentence[] {
  const before = patternsIn(db, form)
  return () => {
    const patterns = patternsIn(db, form)
    return model.fields.flatMap(({ name, title, type }) => {
      const pattern = patterns.get(name)
      if (type !== 'text' || !pattern || pattern === before.get(name)) return []
      const field = quoteName(name)
      const stored = db.all<{ text: string; count: number }>(
        `select ${field} as text, count(*) as count from ${tableOf(model)} where ${field} <> '' group by ${field}`,
      )
      const refused = refusedTexts(
        [pattern],
        stored.map(({ text }) => text),
      )
      const count = stored.reduce((sum, one) => sum + (refused?.has(one.text) ? one.count : 0), 0)
      return count ? [say`${count}张单据的“${title}”不符合现在的“验证类型”，更正后才能保存`] : []
    })
  }
}
