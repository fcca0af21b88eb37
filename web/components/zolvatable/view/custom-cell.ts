/*
 * Draws cells that are put together from parts such as tags, links, buttons, pictures and progress
 * bars. For a row, the shown parts are first reduced to plain descriptions of their looks, and
 * elements are built from these only if they differ, as JSON, from what the cell shows already.
 * Button clicks don't go by the description but reach the row that the cell was last filled with.
 * Columns marked as templates leave all of this to `templateCell`.
 */
import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { partKind, type PartKindName } from '@common/fields/part-kinds'
import { safeUrl } from '@common/safe-url'
import { iconClass, inPixels, sizeWord } from '@/kit/design-values'
import { confirm, preViewImg } from '@/lib/messages'
import { pageAddress } from '@/lib/page/client-route'
import { getLang } from '@/lib/translation'
import type { Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'
import { codeText, type CellText } from '@/components/host/code-text'
import type { CustomElement } from '../features/display'
import type { Grid } from '../grid'
import type { MakeCell } from './body'
import { element, putText } from './elements'
import { withMenu } from './split-button'
import { templateCell } from './tree-cells'

/** What a part of a custom column looks like for a row: equal texts need no new drawing. */
type Drawing = Record<string, string | number | boolean>

/** How cards draw the parts otherwise than the table. */
export interface PartsVariant {
  /** Kinds that there is no room for. */
  leftOut?: string[]
  /** Texts are the stored values, not the formatted ones. */
  isStored?: boolean
  /** Buttons have their labels as written, whatever they are bound to, and tags have one look. */
  isBare?: boolean
  /**
   * Only the `button` kind takes this class; link buttons and icons go without it.
   */
  buttonClass?: string
  /** A tap enlarges a picture. */
  enlarges?: boolean
  /** The column's own names for coded values. */
  nameOf?: CellText
}

/**
 * Whatever `draw` uses has to be in the drawing that `look` returns, since a change that doesn't
 * show there leads to no redrawing. `act` gets the row itself at the time of the click.
 */
interface Kind {
  /** Nothing where the part isn't shown. */
  look(grid: Grid, row: Row, part: CustomElement, variant: PartsVariant): Drawing | undefined
  draw(drawing: Drawing, act: () => void): HTMLElement
  act?(grid: Grid, row: Row, part: CustomElement): unknown
}

/**
 * A name for a coded value goes before the grid's formatting, even where stored values are asked
 * for. A name equal to the value counts as none, so that such a value is still formatted unless
 * `isStored` is set.
 */
function plainText(
  grid: Grid,
  row: Row,
  { field }: CustomElement,
  { isStored, nameOf }: PartsVariant,
): string {
  const name = textOf(field)
  const value = row[name]
  if (isBlank(value)) return ''
  const named = nameOf?.(value) ?? value
  return textOf(isStored || named !== value ? named : grid.readableValue(row, name, value))
}

/**
 * Missing values and texts that are no number count as 0.
 */
const number = (row: Row, { field }: CustomElement) => Number(row[textOf(field)]) || 0
const sizeClass = ({ size = 'small' }: CustomElement) => `size-${sizeWord(size)}`
const linkClass = ({ csstype }: CustomElement) => `link ${textOf(csstype) || 'default'}`
const openLink = (grid: Grid, row: Row, part: CustomElement) => grid.linkClick(row, part)

const elementKinds: Record<PartKindName, Kind> = {
  tag: {
    look(grid, row, part, variant) {
      // A blank value leaves out the whole tag instead of drawing an empty one.
      const text = plainText(grid, row, part, variant)
      if (!text) return undefined
      return {
        text,
        type: `tag ${grid.getTagType(row, part) || 'primary'} ${(!variant.isBare && textOf(part.effect)) || 'light'} ${sizeClass(part)}`,
      }
    },
    draw: ({ text, type }) => putText(element('span', { className: String(type) }), String(text)),
  },
  link: {
    // Each `{name}` in the address gives way to the row's value of that name, encoded so that it
    // stays one piece: `/order/{code}` with the code `A/1` becomes `/order/A%2F1`.
    look: (grid, row, part, variant) => ({
      text: plainText(grid, row, part, variant),
      type: linkClass(part),
      address: textOf(part.linktemplate).replace(/\{([^{}]+)\}/g, (_match, name: string) =>
        encodeURIComponent(textOf(row[name])),
      ),
    }),
    draw: ({ text, type, address }) =>
      putText(
        element('a', {
          className: String(type),
          href: safeUrl(pageAddress(textOf(address))),
          target: '_blank',
          rel: 'noopener',
        }),
        String(text),
      ),
  },
  linkbutton: {
    look: (grid, row, part, variant) => ({
      text: plainText(grid, row, part, variant),
      type: linkClass(part),
    }),
    draw: drawButton,
    act: openLink,
  },
  button: {
    // A bound button shows the row's value, or ` - ` where that is blank but a field is named.
    // Bare ones keep their label, untranslated.
    look(grid, row, part, variant) {
      const { isBare, buttonClass = '' } = variant
      const label = isBare ? textOf(part.label) : getLang(textOf(part.label))
      const bound = textOf(part.field)
      const shape = `${isOn(part.plain) ? ' plain' : ''}${isOn(part.round) ? ' round' : ''}`
      return {
        text: isOn(part.isbind) && !isBare ? plainText(grid, row, part, variant) || (bound && ' - ') : label,
        type: `part-button ${grid.getTagType(row, part) || 'default'}${shape} ${sizeClass(part)} ${buttonClass}`,
      }
    },
    draw: drawButton,
    // The question is asked only if it has a text and is switched on, and declining ends here. The
    // row is the one of the click, also if the cell is filled with another while the answer is
    // awaited.
    async act(grid, row, part) {
      const question = textOf(part.warnmsg)
      if (question && isOn(part.clickwarn) && !(await confirm(question))) return
      await grid.tmpbtnclick(row, part)
    },
  },
  icon: {
    // Nothing here depends on the row. The empty text is needed, as `drawButton` would otherwise
    // write the word `undefined`.
    look: (grid, _row, part) => ({
      text: '',
      type: 'part-icon',
      icon: iconClass(textOf(part.iconname)),
      name: textOf(part.icontitle),
      style: grid.iconcss(part),
    }),
    draw(drawing, act) {
      const button = drawButton(drawing, act)
      button.append(element('i', { className: String(drawing.icon) }))
      return button
    },
    act: openLink,
  },
  image: {
    // Without an address there is no picture. A size of 0 means that none is given, and `draw`
    // then leaves the attribute unset, as a width of 0 would collapse the picture.
    look(grid, row, part, { enlarges = false }) {
      const address = grid.imgUrl(row[textOf(part.field)])
      return address
        ? { address, enlarges, width: inPixels(part.width) || 0, height: inPixels(part.height) || 0 }
        : undefined
    },
    draw({ address, enlarges, width, height }) {
      const picture = element('img', { src: String(address), alt: '', loading: 'lazy' })
      if (width) picture.width = Number(width)
      if (height) picture.height = Number(height)
      if (enlarges) picture.onclick = () => preViewImg(0, [String(address)])
      return picture
    },
  },
  proccess: {
    // The bar is held between 0 and 100 while its text tells the number as stored: 130 fills the
    // bar and reads `130%`.
    look: (_grid, row, part) => ({
      value: Math.max(0, Math.min(100, number(row, part))),
      text: isOn(part.showtext) ? `${number(row, part)}%` : '',
      colour: progressColour(row, part),
      shape: textOf(part.processtype) || 'line',
      size: inPixels(part.proccesswidth) || 126,
      stroke: inPixels(part.strokewidth) || 6,
      isInside: isOn(part.textinside),
    }),
    draw: drawProgress,
  },
  rate: {
    look: (_grid, row, part) => ({
      value: number(row, part),
      most: Number(part.maxrate) || 5,
      text: isOn(part.showtext),
    }),
    draw: drawRate,
  },
}

/**
 * Types come from the design. One without a kind gives undefined, and its part is passed over when
 * the cell is drawn.
 */
const kindOf = ({ type }: CustomElement) => (partKind(type) ? elementKinds[type as PartKindName] : undefined)

/**
 * Serves buttons, link buttons and icons; of these only icons bring a name and a style.
 */
function drawButton({ text, type, name, style }: Drawing, act: () => void): HTMLElement {
  const button = element('button', { type: 'button', className: String(type), onclick: act })
  putText(button, String(text))
  if (style) button.style.cssText = String(style)
  if (name) button.title = button.ariaLabel = String(name)
  return button
}

/** The stars are coloured up to the value, which may end within one. */
function drawRate({ value, most, text }: Drawing): HTMLElement {
  const stars = element('span', { className: 'stars', textContent: '★'.repeat(Number(most)) })
  stars.role = 'img'
  stars.ariaLabel = `${value}/${most}`
  // A value of 3.5 out of 5 stars gives 70%.
  stars.style.setProperty('--done', `${(100 * Number(value)) / Number(most)}%`)
  const box = element('span', { className: 'rate' })
  box.append(stars, text ? ` ${value}` : '')
  return box
}

/** A bar with its text behind or in it, or a ring around its text. */
function drawProgress({ value, text, colour, shape, size, stroke, isInside }: Drawing): HTMLElement {
  const box = element('span', { className: `progress ${String(shape)}${Number(value) < 25 ? ' low' : ''}` })
  box.role = 'progressbar'
  box.ariaValueNow = String(value)
  const settings = { done: value, stroke: `${String(stroke)}px`, size: `${String(size)}px`, tone: colour }
  for (const [name, setting] of Object.entries(settings)) {
    // Without a colour the property stays unset, so that a fallback in the styles can apply.
    if (setting !== '') box.style.setProperty(`--${name}`, String(setting))
  }
  const isBar = shape === 'line'
  if (isBar) box.append(element('span', { className: 'bar', textContent: isInside ? String(text) : '' }))
  // Rings have their text here even if it is set to be inside, since only a bar has an element to
  // hold it.
  if (!isBar || !isInside) box.append(String(text))
  return box
}

const statusColours: Record<string, string> = {
  success: 'var(--success)',
  warning: 'var(--warning)',
  exception: 'var(--danger)',
}

/**
 * Without bands, a fixed colour goes before that of the row's status. With bands, the first one
 * whose limit lies above the value counts: for limits of 20, 60 and 100, a value of 20 takes the
 * band of 60, and one of 100 or more takes the last.
 */
function progressColour(row: Row, part: CustomElement): string {
  const { customcolor, colors, processcolor, statusfield } = part
  if (!isOn(customcolor)) {
    return textOf(processcolor) || (statusColours[textOf(row[textOf(statusfield)])] ?? '')
  }
  const bands = (Array.isArray(colors) ? colors : []) as { color: string; percentage: number }[]
  // Sorts a copy, as sorting in place would reorder the list in the design itself.
  const ordered = [...bands].sort((a, b) => a.percentage - b.percentage)
  const band = ordered.find(({ percentage }) => number(row, part) < percentage) ?? ordered.at(-1)
  return band?.color ?? ''
}

/** The parts of a custom column, in order, or what its designer wrote as a template. */
export function customCell(grid: Grid, column: GridColumn, place: PartsVariant = {}): MakeCell {
  if (isOn(column.istemplate)) return templateCell(grid, column)
  // The column's own names come last and so replace any that `place` brings.
  const variant = { ...place, nameOf: codeText(column, getLang) }
  const all = (column.options?.custom ?? []) as CustomElement[]
  const parts = all.filter(({ type }) => !variant.leftOut?.includes(type))
  return (cell) => {
    let shown: Row
    let last = ''
    return (row) => {
      // Has to come before the early return: when two rows look alike the elements stay, and a
      // click on them must still get the present row.
      shown = row
      const isRecord = !grid.membersOf(row)
      // A group's row shows no parts. Parts that aren't shown keep their place in the list as
      // undefined, since looks and parts are matched by position below.
      const looks = parts.map((part) =>
        isRecord && grid.customeShow(row, part) ? kindOf(part)?.look(grid, row, part, variant) : undefined,
      )
      // Undefined entries become `null`, so a part that comes or goes changes the text too. Even
      // without parts it is `[]`, which differs from the empty start, so the first filling always
      // draws.
      const text = JSON.stringify(looks)
      if (text === last) return
      last = text
      cell.replaceChildren(
        ...parts.flatMap((part, place) => {
          const kind = kindOf(part)
          const look = looks[place]
          if (!kind || !look) return []
          const drawn = kind.draw(look, () => void kind.act?.(grid, shown, part))
          return [
            withMenu(drawn, part, (name) => void grid.tmpbtnclick1({ name, row: shown }), variant.isBare),
          ]
        }),
      )
    }
  }
}
