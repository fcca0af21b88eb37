import { reactive } from 'vue'

/** What an edit dialog changes: a copy, which no slip of the user loses. */
export interface Draft<Definition> {
  record: Definition | undefined
  isOpen: boolean
  /** For the dialog, which asks before it drops that. */
  isChanged(): boolean
  /** Goes up with every record that is opened. */
  count: number
  edit(record: Definition): void
}

/** What comes from a test run is nothing that the user would miss. */
export function useDraft<Definition extends object>(result?: keyof Definition): Draft<Definition> {
  let opened = ''
  // An emptied setting is as good as one that never was.
  const isNothing = (key: string, value: unknown) => value === '' || key === result
  const text = () =>
    JSON.stringify(draft.record, (key, value: unknown) => (isNothing(key, value) ? undefined : value))

  const draft = reactive({
    record: undefined,
    isOpen: false,
    isChanged: () => text() !== opened,
    count: 0,
    edit(record: Definition) {
      draft.record = record
      draft.count++
      opened = text()
      draft.isOpen = true
    },
  }) as Draft<Definition>
  return draft
}
