import { toRaw } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { keyboardOwner } from '@/kit/keyboard-hold'
import type { Host, Row } from './host'
import { itemsOn, type PageItem } from './items'
import { headInputsOf } from './parts'

/** The id of the labelled frame around an item's input. */
export const frameId = (item: string): string => `${item}-frame`

/** The inputs in lines that are drawn, in the order of the page. */
function lineInputs(host: Host): PageItem[] {
  const drawn = itemsOn(host, true).flatMap((item) => {
    const frame = item.config.field && document.getElementById(frameId(item.id))
    return frame ? [{ item, frame }] : []
  })
  const isBehind = (one: Node, other: Node) =>
    Boolean(one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_PRECEDING)
  return drawn.sort((one, other) => (isBehind(one.frame, other.frame) ? 1 : -1)).map(({ item }) => item)
}

/** Takes the cursor from where it is to an input of the head. Its mark can't say which line is meant. */
export function moveCursor(host: Pick<Host, 'headInputs'>, to?: ControlDescriptor): void {
  for (const control of headInputsOf(host)) if (control.iscurrent) control.iscurrent = false
  if (to) to.iscurrent = true
}

/** Whether the cursor stands in an open field of the host's page, or goes on there behind a mask. */
export function isCursorIn({ mainid }: Pick<Host, 'mainid'>): boolean {
  const field = keyboardOwner()
  const isField = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
  return isField && !field.readOnly && Boolean(document.getElementById('div_' + mainid)?.contains(field))
}

/** To what keeps a line from being saved. */
export function moveToLine(host: Host, line: Row, field: string): void {
  moveCursor(host)
  const isMeant = ({ config, formdata }: PageItem) =>
    config.field === field && toRaw(formdata) === toRaw(line)
  lineInputs(host).find(isMeant)?.takeCursor(true)
}

/** From an input of a line to the next one in its card, which may be that of the next line. False behind the last. */
export function goOnInCard(host: Host, { id, parentrow }: PageItem): boolean {
  const inputs = lineInputs(host).filter((item) => item.parentrow === parentrow)
  const here = inputs.findIndex((item) => item.id === id)
  return enterFirst(host, inputs.slice(here + 1))
}

/** Into the first line that has the input open, from elsewhere: from the head, or from the last line of a card. */
export function enterCard(host: Host, { key }: ControlDescriptor, { parentrow }: PageItem): boolean {
  const isThere = (item: PageItem) => item.config.key === key && item.parentrow !== parentrow
  return enterFirst(host, lineInputs(host).filter(isThere))
}

function enterFirst(host: Host, inputs: readonly PageItem[]): boolean {
  const next = inputs.find(({ isOpen, config }) => isOpen && fieldOf(config).takesCursor)
  if (!next) return false
  moveCursor(host)
  next.takeCursor(false)
  return true
}
