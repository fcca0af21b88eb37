/*
 * Sets up the runtime card: its component, members and scripts, and the box that it takes up in
 * the layout.
 */
import { defineControl } from '../../control'
import { isOn, textOf } from '../../item/item'
import Card from './Card.vue'
import { cardBoxWidth } from './card-style'
import { cardEvents } from './events'
import { cardMembers } from './members'

export const card = defineControl({
  type: 'card',
  box: (config) => ({ ...cardBoxWidth(config), ...declarations(textOf(config.cardstyle)) }),
  component: Card,
  members: cardMembers,
  showsRows: ({ databind }) => isOn(databind),
  // Without its frame the card reports all its columns as hidden.
  hides: ({ isFrameShown, config }) => (isFrameShown ? [] : (config.cols ?? [])),
  events: cardEvents,
})

/** Pairs as in "color:red;margin:0"; what is no pair is left out. */
function declarations(text: string): Record<string, string> {
  // The empty piece behind a closing semicolon has one part and drops out.
  const pairs = text.split(';').map((part) => part.split(':'))
  return Object.fromEntries(
    pairs.filter((pair) => pair.length === 2).map(([name = '', value = '']) => [name.trim(), value.trim()]),
  )
}
