import { shallowReactive, toRaw } from 'vue'
import type { GridColumn } from '@common/design'
import { referPairs, type Row } from '@/components/host'
import type { RecordEntry } from '@/components/host/record/written'
import type { GridFeature } from '../grid'
import { referSettings } from './references'

interface LookUp {
  row: Row
  column: GridColumn
  /** What was typed, where the row gets it only with the answer. */
  typed?: { text: string; since: RecordEntry }
}

/** Cells whose entries are being looked up. */
export interface LookUps {
  noteLookUp(lookUp: LookUp, answer: Promise<unknown> | undefined): void
  /** What a cell shows in place of its value: to everybody else the row is without it. */
  awaitedText(row: Row, field: string): string | undefined
  /** Whether a field may get its value from an answer that is on its way. */
  isAwaited(row: Row, field: string): boolean
}

export const lookUps: GridFeature<LookUps> = () => {
  /** By row: no other one is drawn anew. */
  const open = shallowReactive(new Map<Row, readonly LookUp[]>())
  const openIn = (row: Row) => open.get(toRaw(row)) ?? []

  return {
    noteLookUp(lookUp, answer) {
      const row = toRaw(lookUp.row)
      open.set(row, [...openIn(row), lookUp])
      const end = () => {
        const others = openIn(row).filter((other) => other !== lookUp)
        if (others.length) open.set(row, others)
        else open.delete(row)
      }
      void Promise.resolve(answer).then(end, end)
    },
    awaitedText: (row, field) =>
      openIn(row).find(({ column, typed }) => column.field === field && typed?.since.mayWrite(field))?.typed
        ?.text,
    isAwaited: (row, field) =>
      openIn(row).some(({ column }) => {
        const { referfield, retfield } = referSettings(column)
        return (
          column.field === field || referPairs(referfield, retfield).some(({ target }) => target === field)
        )
      }),
  }
}
