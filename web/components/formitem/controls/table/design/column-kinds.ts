import { is } from '@/components/designer/panel/conditions'
import type { RowCondition } from '@/components/designer/panel/rows'

/** What a column holds; see `coltype` of the descriptor. */
export const kind = (...coltypes: string[]): RowCondition => is('coltype', ...coltypes)
/** A column without a kind shows data too. */
export const bound: RowCondition = ({ coltype }) => !coltype
export const link = kind('link')
export const custom = kind('custom')
