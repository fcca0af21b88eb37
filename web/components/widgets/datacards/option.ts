/*
 * Makes the cards of a widget in two steps. cardOption looks up the kind by the widget's type and
 * returns examples for designers, or else cards built from the widget's rows. readableCards then
 * copies such cards with words in place of raw values, leaving the originals for the click
 * scripts.
 */
import { bMobile } from '@/lib/environment'
import { textOf } from '@/lib/format/text'
import { inLanguage } from '@/lib/translated-data'
import type { Row } from '@/components/host'
import { callMember, widgetRows, widgetWords, type Widget } from '../widget'
import { cardKinds, type CardEntry, type CardKind, type CardOption } from './exampledata'

/** What a widget's cards are drawn from. Designers see examples. */
export function cardOption(widget: Widget): CardOption {
  const { type = '', options = {} } = widget.config
  // Undefined for a type that isn't listed: then designers get no examples either, and data is
  // empty.
  const kind = cardKinds[type]
  const { animation, decimals } = options
  if (widget.bdev && kind) {
    const { example } = kind
    return { animation, span: options.span || example.span, decimals, data: inLanguage(example.data) }
  }

  // A missing, zero or non-numeric span1 becomes 24, the full width.
  const span1 = Number(options.span1) || 24
  const span = bMobile() ? span1 : options.span
  const entries = type === 'data-price' ? priceEntries : rowEntries
  return { animation, span, span1, decimals, data: kind ? entries(widgetRows(widget), widget, kind) : [] }
}

/** Of a card's fields those that are read. */
const texts = ['title', 'subtitle', 'name', 'text', 'content', 'append', 'list']

/** The cards as people read them. Their scripts get those of `cardOption`. */
export function readableCards(widget: Widget, cards: readonly CardEntry[]): CardEntry[] {
  const { options = {} } = widget.config
  const words = widgetWords(widget)
  // A list, as price cards have, is read line by line, each line under the same field name.
  const read = (field: string, value: unknown): unknown =>
    Array.isArray(value) ? value.map((line) => words(options[field], line)) : words(options[field], value)
  return cards.map((card) => ({
    ...card,
    ...Object.fromEntries(texts.flatMap((text) => (text in card ? [[text, read(text, card[text])]] : []))),
  }))
}

function rowEntries(rows: readonly Row[], widget: Widget, { icon, color, example }: CardKind): CardEntry[] {
  const { type, options = {} } = widget.config
  const ownLook: CardEntry = { icon, color }
  // Only the keys count here. The first example supplies those of the kind; append, title and
  // price are added for kinds whose example lacks them.
  const fields = Object.keys({ ...example.data[0], append: '', title: '', price: null })
  return rows.map((row) => {
    const valueOf = (field: string) => {
      const source = options[field]
      // A named field wins even where the row has no value for it; the look of the kind isn't used
      // then.
      if (source !== undefined && source !== null) return row[textOf(source)]
      return field in ownLook ? ownLook[field] : ''
    }
    const entry: CardEntry = Object.fromEntries(fields.map((field) => [field, valueOf(field)]))
    // Spreading splits by code points, so a character that takes two UTF-16 units isn't cut in
    // half, as it would be by an index into the string.
    if (type === 'data-tabs') entry.key = [...textOf(entry.key)][0] ?? ''
    return {
      ...entry,
      tip: 'aaa',
      color: textOf(entry.color) || 'green',
      // Stands after the spread entry, which has a click field of its own from the example's keys.
      click: (clicked: unknown) => void callMember(widget, 'itemClick1', clicked),
    }
  })
}

/** A card for each title, with a line for each of its rows. */
function priceEntries(rows: readonly Row[], { config }: Widget): CardEntry[] {
  const { title, list, price, append } = config.options ?? {}
  const titleOf = (row: Row) => row[textOf(title)]
  // A Set keeps first appearances in order, so titles A, B, A give the cards A and B. Values
  // aren't converted: 1 and '1' make two cards.
  return [...new Set(rows.map(titleOf))].map((name) => {
    const group = rows.filter((row) => titleOf(row) === name)
    // Price and append come from the first row of the title; later rows only add lines to the
    // list.
    return {
      title: name,
      list: group.map((row) => row[textOf(list)]),
      price: group[0]?.[textOf(price)],
      append: group[0]?.[textOf(append)],
    }
  })
}
