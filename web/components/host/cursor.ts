import { onScopeDispose, toRaw } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { keyboardOwner } from '@/kit/keyboard-hold'
import type { Host, Row } from './host'
import { headInputsOf } from './parts'

/** An input in one line of a card. All lines share its descriptor, whose mark `iscurrent` can't say which is meant. */
interface LineItem {
  readonly id: string
  readonly config: ControlDescriptor
  readonly formdata?: Row | undefined
  /** Its card. */
  readonly parentrow?: string | undefined
  readonly isOpen: boolean
}

/** The id of the labelled frame around an item's input. */
export const frameId = (item: string): string => `${item}-frame`

interface CursorPlace {
  item: LineItem
  takeCursor(stopsSave: boolean): void
}

const placesByHost = new WeakMap<object, Set<CursorPlace>>()

/** Called while an item of a line is set up, which can take the cursor until it ends. */
export function followLineItem(host: Host, place: CursorPlace): void {
  const places = placesByHost.get(toRaw(host)) ?? new Set()
  placesByHost.set(toRaw(host), places.add(place))
  onScopeDispose(() => places.delete(place))
}

/** Those that are drawn, in the order of the page. */
function linePlaces(host: Host): CursorPlace[] {
  const drawn = [...(placesByHost.get(toRaw(host)) ?? [])].flatMap((place) => {
    const frame = document.getElementById(frameId(place.item.id))
    return frame ? [{ place, frame }] : []
  })
  const isBehind = (one: Node, other: Node) =>
    Boolean(one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_PRECEDING)
  return drawn.sort((one, other) => (isBehind(one.frame, other.frame) ? 1 : -1)).map(({ place }) => place)
}

/** Takes the cursor from where it is to an input of the head. */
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
  const isMeant = ({ config, formdata }: LineItem) =>
    config.field === field && toRaw(formdata) === toRaw(line)
  linePlaces(host)
    .find(({ item }) => isMeant(item))
    ?.takeCursor(true)
}

/** From an input of a line to the next one in its card, which may be that of the next line. False behind the last. */
export function goOnInCard(host: Host, { id, parentrow }: LineItem): boolean {
  const places = linePlaces(host).filter(({ item }) => item.parentrow === parentrow)
  const here = places.findIndex(({ item }) => item.id === id)
  return enterFirst(host, places.slice(here + 1))
}

/** Into the first line that has the input open, from elsewhere: from the head, or from the last line of a card. */
export function enterCard(host: Host, { key }: ControlDescriptor, { parentrow }: LineItem): boolean {
  const isThere = ({ item }: CursorPlace) => item.config.key === key && item.parentrow !== parentrow
  return enterFirst(host, linePlaces(host).filter(isThere))
}

function enterFirst(host: Host, places: readonly CursorPlace[]): boolean {
  const next = places.find(({ item }) => item.isOpen && fieldOf(item.config).takesCursor)
  if (!next) return false
  moveCursor(host)
  next.takeCursor(false)
  return true
}
