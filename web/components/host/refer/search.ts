import { shallowReactive, toValue, type MaybeRefOrGetter } from 'vue'
import { latest } from '@common/latest'
import { foldSearch } from '@common/search-words'
import { placeMeant } from '@/kit/fields/choice-named'
import { uuid } from '@/lib/format/keys'
import { tellFailure } from '@/lib/tell-failure'
import type { Row } from '../host'
import { distinctRows, searchRefer } from './ask'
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
  /** Of the last search. */
  answer: Promise<void> | undefined
  search(query: string): Promise<void>
  /** For a list that opens: what was typed before and is still being looked up comes first. */
  offerAll(): Promise<void>
  /**
   * Those that a text names in full, or the one that Enter takes for it; nothing when the last search has brought no
   * list.
   */
  meant(text: string, isFirstMeant: boolean): readonly (ReferOption | undefined)[] | undefined
}

/** Milliseconds within which a next key is expected. */
const typingPause = 120

function optionsFrom(rows: Row[], { referfield, retfield }: ReferSettings, field: string): ReferOption[] {
  const pairs = referPairs(referfield, retfield)
  const column = keyColumn(pairs, field) ?? ''

  /** What the reference takes from the row beside the value, else the column that follows. */
  function noteOf(data: Row): string {
    const taken = pairs.map((pair) => pair.column).filter((name) => name !== column)
    const names = taken.length ? taken.slice(0, 2) : Object.keys(data).filter((name) => name !== column)
    const texts = names.map((name) => String(data[name] ?? '')).filter(Boolean)
    return taken.length ? texts.join(' ') : (texts[0] ?? '')
  }

  return rows.map((data) => {
    const value = data[column]
    return { label: String(value ?? ''), value, key: uuid(), note: noteOf(data), data }
  })
}

/**
 * What a drop-down offers while the user types: only the answer to the last text counts. Scripts may change the
 * settings at any time, also while they make the condition.
 */
export function referSearch(
  currentSettings: MaybeRefOrGetter<ReferSettings>,
  field: string,
  conditionNow: () => Promise<ReferCondition>,
): ReferSearch {
  const searches = latest()
  let isUnanswered = false

  async function find(query: string): Promise<void> {
    const run = searches.start()
    state.isSearching = true
    try {
      if (query) await new Promise((done) => setTimeout(done, typingPause))
      if (run.isStale()) return
      const { filter } = await conditionNow()
      const settings = toValue(currentSettings)
      if (run.isStale()) return
      const column = keyColumn(referPairs(settings.referfield, settings.retfield), field)
      const rows = await searchRefer(settings.refertype ?? '', { query, column, condition: filter })
      if (run.isStale()) return
      isUnanswered = !rows
      if (rows) state.options = optionsFrom(rows, settings, field)
    } catch (error) {
      if (run.isStale()) return
      tellFailure(error)
      isUnanswered = true
      // Enter would take the first row that another text has found.
      state.options = []
    } finally {
      if (!run.isStale()) state.isSearching = false
    }
  }

  const state: ReferSearch = shallowReactive<ReferSearch>({
    options: [],
    isSearching: false,
    answer: undefined,
    search: (query) => (state.answer = find(query)),
    async offerAll() {
      const earlier = state.answer
      await earlier
      if (state.answer === earlier) await state.search('')
    },
    meant(text, isFirstMeant) {
      if (isUnanswered) return undefined
      const name = foldSearch(text)
      const named = state.options.filter(({ label }) => foldSearch(label) === name)
      const { referfield, retfield } = toValue(currentSettings)
      const rows = distinctRows(
        named.map(({ data }) => data),
        referPairs(referfield, retfield),
      )
      return isFirstMeant && rows.length !== 1
        ? [state.options[placeMeant(text, state.options)]]
        : named.filter(({ data }) => rows.includes(data))
    },
  })
  return state
}
