import type { AnyNode } from 'acorn'
import { isOn, recordsIn, type ControlDescriptor } from '@common/design'
import { lastName, nodesIn, parseScript } from '@common/script-nodes'
import { textOf } from '@/lib/format/text'
import { scriptFault } from '@/lib/scripts/compile'
import { titleOf } from './tree'

type Part = Record<string, unknown>

interface Parts {
  /** Each with names of its own. */
  lists: Part[][]
  /** What holds the names. */
  key: string
  /** The script that serves all of them, and the word with which it asks for the name. Without one the control itself does. */
  script?: unknown
  word?: string
}

/** What a click on a menu can mean: an item that has others only shows them. */
const itemsOf = (list: unknown): Part[] =>
  recordsIn<Part>(list).flatMap((item) => {
    const below = recordsIn<Part>(item.options)
    return below.length ? below : [item]
  })

function partsOf({ type, options, btns, cols = [], ...events }: ControlDescriptor): Parts | undefined {
  const named = (parts: Part[]) => parts.filter(({ name }) => textOf(name))
  const { clickevent, clickevent1, custombtnclick } = events
  switch (type) {
    case 'menu':
      return { lists: [itemsOf(options?.options)], key: 'code', script: clickevent }
    case 'zolvaboxmenu':
      return isOn(options?.bremote)
        ? undefined
        : { lists: [recordsIn(options?.options)], key: 'label', script: clickevent }
    case 'dropdownbtn':
      return { lists: [recordsIn(btns)], key: 'cmd', script: clickevent1, word: 'item' }
    case 'card':
      return { lists: [recordsIn(btns)], key: 'name', script: clickevent, word: 'btnname' }
    case 'table':
    case 'tableview':
      return {
        lists: cols.map(({ options }) =>
          named(recordsIn<Part>(options?.custom).flatMap((part) => [part, ...recordsIn<Part>(part.buttons)])),
        ),
        key: 'name',
        script: custombtnclick,
      }
    case 'tabpanel':
      return { lists: [named(cols)], key: 'name', word: '' }
    default:
      return undefined
  }
}

/** What people find in a menu: how each item is called, and what else is set of it. */
export function menuItems(control: ControlDescriptor): { text: string; rest: string }[] {
  if (!['menu', 'zolvaboxmenu', 'dropdownbtn'].includes(control.type ?? '')) return []
  const items = partsOf(control)?.lists.flat() ?? []
  return items.map(({ title, label, name, ...rest }) => ({
    text: textOf(label ?? title ?? name),
    rest: JSON.stringify(rest),
  }))
}

/** Whether its script can't tell what was clicked, or a click opens two tabs. */
export function hasEqualNames(control: ControlDescriptor): boolean {
  const { lists, key, script, word = key } = partsOf(control) ?? { lists: [], key: '' }
  if (word && !new RegExp(`\\b${word}\\b`).test(textOf(script))) return false
  return lists.some((parts) => {
    const names = new Set(parts.map((part) => textOf(part[key])))
    return names.size < parts.length
  })
}

/** How scripts of menus and buttons know what was clicked. */
const clicked: Partial<Record<string, readonly string[]>> = {
  menu: ['item.code', 'item.title'],
  zolvaboxmenu: ['data.label'],
  dropdownbtn: ['item'],
  card: ['btnname'],
}

/** The names that a control's script waits for, and that none of its items has, perhaps any more: behind its title. */
export function lostItems(control: ControlDescriptor): string[] {
  const words = clicked[control.type ?? '']
  const { script } = partsOf(control) ?? {}
  const text = textOf(script)
  if (!words || !text || scriptFault(text) !== undefined) return []
  const settings = JSON.stringify(Object.values(control).filter((value) => value !== script))
  return namesAskedFor(text, words)
    .filter((name) => name && !settings.includes(JSON.stringify(name)))
    .map((name) => `${titleOf(control)}.${name}`)
}

/** With what a script compares these words, also by `switch`. A function may call something else so. */
function namesAskedFor(script: string, words: readonly string[]): string[] {
  const isAsked = (part: AnyNode) => words.includes(script.slice(part.start, part.end))
  const isOther = (name: AnyNode) => words.some((word) => word.split('.')[0] === lastName(name))
  return nodesIn(parseScript(script), (part) => !('params' in part && part.params.some(isOther))).flatMap(
    (node) => {
      const compared =
        node.type === 'SwitchStatement' && isAsked(node.discriminant)
          ? node.cases.map(({ test }) => test)
          : node.type === 'BinaryExpression' && /^[!=]==?$/.test(node.operator) && isAsked(node.left)
            ? [node.right]
            : []
      return compared.flatMap((name) =>
        name?.type === 'Literal' && typeof name.value === 'string' ? name.value : [],
      )
    },
  )
}
