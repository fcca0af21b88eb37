import type { ApprovalFlow, ApprovalNode, FlowDetail } from '@common/flow/approval'
import type { LinkLook } from '../kit/canvas'

/** Marks the nodes that a record's way leads over; without rows it clears the marks. */
export function markWay({ nodeList }: ApprovalFlow, rows: readonly FlowDetail[] = []): void {
  const reached = new Set(rows.map(({ cnodeid }) => cnodeid))
  for (const { id, meta } of nodeList) meta.onway = reached.has(id) ? '1' : '0'
}

/** The ends of a flow have no rows: a link to or from them belongs to the way with its other node. */
export function isOnWay({ meta: start }: ApprovalNode, { meta: end }: ApprovalNode): boolean {
  const [left, entered] = [start.onway === '1', end.onway === '1']
  return (left && entered) || (start.prop === 'start' && entered) || (left && end.prop === 'end')
}

/** Colours links by whether the way leads over them. */
export const wayLook =
  (colours: { way: string; other: string }) =>
  (start: ApprovalNode, end: ApprovalNode): LinkLook => {
    const marked = isOnWay(start, end)
    return { colour: marked ? colours.way : colours.other, hover: '#FF00FF', marked }
  }

export interface Progress {
  names: string
  isCurrent: boolean
}

/** Who decides at each node, by its `id`. A record that came back has rows of each round. */
export function progressOf(rows: readonly FlowDetail[]): Map<string, Progress> {
  const found = new Map<string, Progress>()
  for (const { cnodeid } of rows) {
    if (found.has(cnodeid)) continue
    const own = rows.filter((row) => row.cnodeid === cnodeid)
    found.set(cnodeid, {
      names: [...new Set(own.map(({ copername }) => copername))].join(),
      isCurrent: own.some(({ bready }) => String(bready) === '1'),
    })
  }
  return found
}

export const designColours = { way: 'orange', other: '#747c86' }
/** While a tried record's way is shown, the rest steps back. */
export const trialColours = { way: 'orange', other: 'transparent' }
export const progressColours = { way: 'green', other: '#ccc' }
