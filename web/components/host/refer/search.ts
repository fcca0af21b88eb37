import { shallowReactive } from 'vue'
import { uuid } from '@/lib/format/keys'
import { tellFailure } from '@/lib/tell-failure'
import type { Row } from '../host'
import { searchRefer } from './ask'
import type { ReferCondition } from './before'
import { keyColumn, referPairs } from './fill'
import type { ReferSettings } from './open'

/** A reference row in a drop-down. */
export interface ReferOption {
  label: string
  value: unknown
  key: string
  /** Tells rows with like values apart. */
  note: string
  data: Row
}

export function isReferOption(value: unknown): value is ReferOption {
  return typeof value === 'object' && value !== null && 'data' in value
}

export interface ReferSearch {
  options: ReferOption[]
  isSearching: boolean
  search(query: string, condition: () => Promise<ReferCondition>): Promise<void>
}

/** Milliseconds within which a next key is expected. */
const typingPause = 120

/** What a drop-down offers while the user types: only the answer to the last text counts. */
export function referSearch(
  { refertype = '', referfield, retfield }: ReferSettings,
  field: string,
): ReferSearch {
  const pairs = referPairs(referfield, retfield)
  const column = keyColumn(pairs, field) ?? ''
  let asked = 0

  /** What the reference takes from the row beside the value, else the column that follows. */
  function noteOf(data: Row): string {
    const taken = pairs.map((pair) => pair.column).filter((name) => name !== column)
    const names = taken.length ? taken.slice(0, 2) : Object.keys(data).filter((name) => name !== column)
    const texts = names.map((name) => String(data[name] ?? '')).filter(Boolean)
    return taken.length ? texts.join(' ') : (texts[0] ?? '')
  }

  function optionOf(data: Row): ReferOption {
    const value = data[column]
    return { label: String(value ?? ''), value, key: uuid(), note: noteOf(data), data }
  }

  const state: ReferSearch = shallowReactive({
    options: [],
    isSearching: false,
    async search(query, condition) {
      const mine = ++asked
      state.isSearching = true
      try {
        if (query) await new Promise((done) => setTimeout(done, typingPause))
        if (mine !== asked) return
        const { filter } = await condition()
        const rows = mine === asked ? await searchRefer(refertype, query, filter) : undefined
        if (mine === asked && rows) state.options = rows.map(optionOf)
      } catch (error) {
        if (mine === asked) tellFailure(error)
      } finally {
        if (mine === asked) state.isSearching = false
      }
    },
  })
  return state
}
