/*
 * Checks the searches of a list against a small model that judges by the displayed text alone. The
 * rows are read once from the unfiltered page; fixed and random questions drawn from that reading
 * then go through the quick search, the advanced query dialog and the filters in the column
 * headings. After each one, the rows on the page must equal, in the same order, those of the first
 * reading that the model accepts. Every stage has to undo its filter, because the next one is
 * again measured against the whole list.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { randomFrom, Walker } from './entries/walker'
import { write } from './hands'
import { button, prepareWalks } from './walks'

const { openAs } = prepareWalks({ COMPANY_DIR: 'server/odd-company' })

/**
 * Decides how a cell is compared: names as entries split at commas, dates and times as strings,
 * numbers by value, text as it stands.
 */
type Kind = 'text' | 'names' | 'date' | 'time' | 'number'

/** The columns of the list, by their titles. */
const kinds: Record<string, Kind> = {
  Number: 'text',
  Name: 'text',
  City: 'names',
  Marks: 'names',
  Tags: 'names',
  Open: 'names',
  Day: 'date',
  At: 'time',
  Price: 'number',
}
/**
 * Typing one of these in full, in any case, turns even a part comparison on a names column into
 * equality with a whole entry. So 包含 with "red" passes over a cell that holds only "dark red",
 * while "re" finds it.
 */
const wholeNames = ['Berlin', 'Paris', 'Rome', 'Berlin West', 'red', 'dark red', 'green', '是', '否']

/**
 * The typed text is kept as it goes into the box, so it may carry outer spaces, a tab or capitals.
 */
interface Asked {
  title: string
  comparison: string
  typed: string
}

const partTests: Record<string, (text: string, part: string) => boolean> = {
  左包含: (text, part) => text.startsWith(part),
  右包含: (text, part) => text.endsWith(part),
  包含: (text, part) => text.includes(part),
}

/** What chance may leave out. */
const always: Asked[] = [
  { title: 'Price', comparison: '包含', typed: '1,137' },
  { title: 'Price', comparison: '右包含', typed: '137.50' },
  { title: 'Name', comparison: '左包含', typed: 'ŻÓŁw ' },
  { title: 'Tags', comparison: '=', typed: 'red' },
  { title: 'Tags', comparison: '包含', typed: 're' },
  { title: 'At', comparison: '=', typed: '8:05' },
]

/** Whether a cell of this text answers, by what people see alone. */
function answers(shown: string, { title, comparison, typed }: Asked): boolean {
  const kind = kinds[title]
  // Case and outer spaces are evened out here; equality on a text column goes back to the raw cell
  // below.
  const [text, asked] = [shown.toLowerCase(), typed.trim().toLowerCase()]
  const hasPart = partTests[comparison]
  if (kind === 'names') {
    const names = text.split(/[,、]/)
    // As a negation, this holds for a cell of several names only if none of them is the asked one:
    // "red,green" fails != red.
    if (comparison === '!=') return !answers(shown, { title, typed, comparison: '=' })
    const isWhole = wholeNames.some((name) => name.toLowerCase() === asked)
    return isWhole || !hasPart ? names.includes(asked) : names.some((name) => hasPart(name, asked))
  }
  const plain = (value: string) => value.replaceAll(',', '')
  // Without commas the number itself may be meant, too, be it written "1,137" or "1137.50".
  const isBare = kind === 'number' && text && !asked.includes(',')
  // A cell "1,137.50" is tried as "1137.50" and as "1137.5", but a typed "1,137" is looked for in
  // the text with its commas. Empty cells stay out of this, since Number('') is 0 and they would
  // seem to contain a 0.
  const written = isBare ? [plain(text), String(Number(plain(text)))] : [text]
  if (hasPart) return written.some((one) => hasPart(one, asked))
  // Stands before the check for empty cells, so an empty date, time or number answers != but none
  // of the ordered comparisons.
  if (comparison === '!=') return !answers(shown, { title, typed, comparison: '=' })
  if (kind === 'text') return shown === typed.trim()
  if (!shown) return false
  // A short clock time fits any day: "8:05" is looked for as " 08:05", with the space that parts
  // it from the date.
  if (/^\d:\d\d$/.test(asked)) return shown.includes(` 0${asked}`)
  // Up to ten characters mean a day, so the cell is cut to its day as well; with >= a day also
  // finds the moments within it. Longer input is compared with the full moment. Comparing as
  // strings relies on zero-padded text that begins with the year.
  const isLong = asked.length > 10
  const [own, bound] =
    kind === 'number'
      ? [Number(plain(text)), Number(plain(asked))]
      : [isLong ? text : text.slice(0, 10), asked]
  const order = own < bound ? -1 : Number(own > bound)
  return (
    { '=': !order, '>': order > 0, '>=': order >= 0, '<': order < 0, '<=': order <= 0 }[comparison] ?? false
  )
}

async function choose(place: Page | Locator, name: string, choice: string): Promise<void> {
  const box = place.getByRole('combobox', { name, exact: true })
  if ((await box.inputValue()) === choice) return
  await write(box, choice)
  await box.press('Enter')
}

it('whatever cells show is found by it, and nothing else', async () => {
  const page = await openAs('bo', '/show?formid=ticket_list')
  await page.setViewportSize({ width: 1800, height: 1600 })
  const walker = new Walker(page, randomFrom(66))
  // The cast hides undefined, so the list must hold at least one item.
  const pick = <Item>(items: readonly Item[]): Item => items[walker.below(items.length)] as Item

  const titles = Object.keys(kinds)
  /** The cells of each row, in the order of the titles. */
  const readRows = () =>
    page.locator('table').evaluateAll((tables: HTMLTableElement[], names) => {
      // The lines of all tables are pooled, so the titles and the data may stand in different
      // tables.
      const lines = tables.flatMap((table) =>
        [...table.rows].map((row) => [...row.cells].map((cell) => cell.textContent.trim())),
      )
      // Until some line holds all the titles, indexOf gives -1, every cell becomes empty and the
      // filter below drops each row, so the polling simply goes on.
      const head = lines.find((line) => names.every((name) => line.includes(name))) ?? []
      const rows = lines.map((line) => names.map((name) => line[head.indexOf(name)] ?? ''))
      return rows.filter(([number = '']) => /^K\d+$/.test(number))
    }, titles)
  // A reading taken too early would spoil every later expectation, so the full count is awaited
  // first.
  await expect.poll(async () => (await readRows()).length).toBe(28)
  const all = await readRows()
  const cellOf = (row: string[], title: string) => row[titles.indexOf(title)] ?? ''

  /** Asks for what a random cell shows, or for part of it. */
  function question(isPicked = false): Asked {
    const title = pick(titles)
    const kind = kinds[title]
    // Empty cells are left out, as they offer nothing to type.
    const shown = pick(all.map((row) => cellOf(row, title)).filter(Boolean))
    const isOrdered = kind === 'date' || kind === 'time' || kind === 'number'
    const comparison = pick([
      '=',
      '!=',
      ...Object.keys(partTests),
      ...(isOrdered ? ['>', '>=', '<', '<='] : []),
    ])
    const text = kind === 'names' ? pick(shown.split(/[,、]/)) : shown
    // Boxes for moments take a day's first one for the day.
    if (isPicked) return { title, comparison, typed: text.replace(/ 00:00:00$/, '') }
    // Equality and order need a complete value. A time is sometimes cut to its ten characters of
    // date, which asks for the whole day.
    if (!(comparison in partTests)) {
      return { title, comparison, typed: kind === 'time' && walker.below(2) ? text.slice(0, 10) : text }
    }
    // The start lies inside the text, so a part has at least one character: for "Berlin", start 2
    // and a draw of 1 give slice(2, 4), "rl". The upper-case spelling with a space and a tab
    // around it must find the same rows.
    const start = walker.below(text.length)
    const part = walker.below(3) ? text.slice(start, start + 1 + walker.below(5)) : text
    return { title, comparison, typed: walker.below(2) ? part : ` ${part.toUpperCase()}\t` }
  }

  const found = async (isMeant: (row: string[]) => boolean, asked: object) => {
    const meant = all.filter(isMeant).map(([number]) => number)
    const numbers = async () => (await readRows()).map(([number]) => number)
    // Comparing the arrays checks the order too. The message carries the question, without which a
    // failure of a random one could not be understood.
    await expect.poll(numbers, { message: JSON.stringify(asked) }).toEqual(meant)
  }
  const load = async (act: () => Promise<void>) => {
    // The wait is set up before the action starts, or a quick answer could be missed.
    await Promise.all([page.waitForResponse(/listdata/i), act()])
  }

  const quick = page.getByRole('search')
  const text = quick.getByRole('searchbox')
  for (const asked of [...always, ...Array.from({ length: 25 }, () => question())]) {
    await choose(quick, '字段选择', asked.title)
    await choose(quick, '比较方式', asked.comparison)
    await write(text, asked.typed)
    await load(() => text.press('Enter'))
    await found((row) => answers(cellOf(row, asked.title), asked), asked)
  }
  // The dialog's results are compared with the whole list, so the last quick search must no longer
  // narrow it.
  await write(text, '')
  await load(() => text.press('Enter'))

  const dialog = page.getByRole('dialog', { name: '高级查询' })
  for (let round = 0; round < 8; round++) {
    const asked = question(true)
    await quick.getByRole('button', { name: '更多' }).click()
    await page.getByRole('menuitem', { name: '高级查询' }).click()
    await dialog.getByRole('tab', { name: '高级条件' }).click()
    await choose(dialog, '字段选择', asked.title)
    await choose(dialog, '比较方式', asked.comparison)
    const value = dialog.getByLabel('过滤内容')
    await write(value, asked.typed)
    await value.press(kinds[asked.title] === 'names' ? 'Enter' : 'Tab')
    await load(() => button(dialog, '确定').click())
    await found((row) => answers(cellOf(row, asked.title), asked), asked)
  }
  // Takes the last condition away; otherwise the column filters would only search within its
  // result.
  await quick.getByRole('button', { name: '更多' }).click()
  await page.getByRole('menuitem', { name: '高级查询' }).click()
  await load(() => button(dialog, '清除条件').click())

  for (let round = 0; round < 8; round++) {
    // The comparison drawn here goes unused, as a column filter knows just "contains" or a range.
    const { title, typed } = question()
    const [kind, asked] = [kinds[title], typed.trim().toLowerCase()]
    const isRange = kind !== 'text' && kind !== 'names'
    const shown = pick(all.map((row) => cellOf(row, title)).filter(Boolean))
    const day = shown.slice(0, 10)
    await button(page, `筛选 ${title}`).click()
    const filter = page.getByRole('form', { name: `筛选 ${title}` })
    if (isRange) {
      // Both bounds get the same value, so a range holds that value alone; for a time both get the
      // day, and every moment of that day is expected.
      for (const bound of ['>=', '<=']) await write(filter.getByLabel(bound), kind === 'time' ? day : shown)
    } else await write(filter.getByRole('searchbox'), typed)
    await button(filter, '搜索').click()
    // Names are matched here against the whole cell text, not entry by entry as in answers().
    await found(
      (row) => {
        const cell = cellOf(row, title)
        return isRange
          ? kind === 'time'
            ? cell.startsWith(day)
            : cell === shown
          : cell.toLowerCase().includes(asked)
      },
      { title, typed, shown },
    )
    await button(page, `筛选 ${title}`).click()
    await button(filter, '重置').click()
  }
})
