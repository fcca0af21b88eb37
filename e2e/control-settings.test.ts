/*
 * Serves small form designs to the page `/show` and measures what a browser makes of them:
 * heights, borders, gaps, icon masks, a message. A test builds its design as plain data and hands
 * it to `open`, which returns a page whose first control is drawn; boxes and computed styles are
 * then read inside that page. The pages share the browser context of a single sign-in, so what
 * differs between tests is the design and the width of the window.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { write } from './hands'
import { serveDesign, type StoredDesign } from './own-design'
import { button, field, prepareWalks } from './walks'

const { server, openAs } = prepareWalks()

/**
 * Holds the promise rather than the page, so a call that comes while the sign-in is still under
 * way waits for that one instead of starting another.
 */
let signedIn: Promise<Page> | undefined

/**
 * Size and design have to be set before `goto`, so that the form is first drawn with both in
 * place. The wait for `.zolvacontrol` means that a design needs at least one control.
 */
async function open(design: StoredDesign, width = 1366): Promise<Page> {
  const context = (await (signedIn ??= openAs('sunyue', '/index'))).context()
  const page = await context.newPage()
  await page.setViewportSize({ width, height: 800 })
  await serveDesign(page, design)
  await page.goto(server.page('/show?formid=gallery'))
  await page.locator('.zolvacontrol').first().waitFor()
  return page
}

/**
 * `evaluate` hands back serialized values, and the sides of a DOMRect are getters of its
 * prototype, so `toJSON` makes a plain object of them while still in the page.
 */
const boxOf = async (found: Locator) =>
  found.evaluate((element) => element.getBoundingClientRect().toJSON() as DOMRect)
const text = { type: 'text', key: 't', field: 't', title: '名称' }
const buttonOf = (name: string, more: object = {}) => ({ type: 'button', key: name, text: name, ...more })

// A missing `uiSize` and an empty one are different cases: the first expects 32 px, the second 40
// px.
test.each([
  [{}, 1366, 32, 32],
  [{ uiSize: 'mini' }, 1366, 28, 32],
  [{ uiSize: 'small' }, 1366, 32, 32],
  [{ uiSize: 'medium' }, 1366, 36, 32],
  [{ uiSize: '' }, 1366, 40, 32],
  [{ uiSize: '', uiSize1: 'mini' }, 390, 34, 40],
])('with %j at %i px controls are %i px high, unless they have a size', async (form, width, height, own) => {
  // The same difference for buttons: 甲 has no size and takes the height of the form, while the
  // empty size of 丙 is one of its own.
  const buttons = [buttonOf('甲'), buttonOf('乙', { size: 'small' }), buttonOf('丙', { size: '' })]
  const page = await open({ form, list: [text, ...buttons] }, width)
  const boxes = await Promise.all(
    [page.locator('.field-box'), ...['甲', '乙', '丙'].map((name) => button(page, name))].map(boxOf),
  )
  // In the order of the boxes: text field, 甲, 乙, 丙. The last row therefore expects 34, 34, 40 and
  // 48 px.
  expect(boxes.map((box) => box.height)).toEqual([height, height, own, own + 8])
})

test.each([
  [{ headstyle: 'underline' }, 1366],
  [{ mobilestyle: 'mobile' }, 390],
])('with %j inputs have a bottom line only', async (form, width) => {
  const page = await open({ form, list: [text] }, width)
  // The border is drawn by the parent of the input, not by the input.
  const frame = field(page, '名称').locator('..')
  // Three widths stand for the top, both sides and the bottom.
  expect(await frame.evaluate((element) => getComputedStyle(element).borderWidth)).toBe('0px 0px 1px')
})

test('a group of buttons follows its column, and boxes allow for their margins', async () => {
  // The alignment is also the key and the words of the button, so `button(page, 'right')` finds
  // the one in the column aligned to the right.
  const column = (textalign: string) => ({
    type: 'layout',
    key: textalign,
    textalign,
    cols: [{ span: 24, items: [{ type: 'btngroup', key: 'g', cols: [buttonOf(textalign)] }] }],
  })
  const cardstyle = 'margin:0px 8px 8px 8px'
  const page = await open({
    form: {},
    list: [
      column('right'),
      column('center'),
      { type: 'card', key: 'a', title: '甲', cardstyle },
      { type: 'card', key: 'b', title: '乙', cardstyle, autoflex: 1 },
      { ...column('left'), margin: '0 20px' },
    ],
  })
  // Distances to the left and right edges of the window, whose width is the default of `open`. A
  // box that ends at 1346 px has a gap of 20 on the right.
  const gaps = async (found: Locator) => {
    const { left, right } = await boxOf(found)
    return [Math.round(left), Math.round(1366 - right)]
  }
  expect((await gaps(button(page, 'right')))[1]).toBe(0)
  const [before, behind] = await gaps(button(page, 'center'))
  expect(before).toBe(behind)
  // The layout with a margin is the last in the design, so `last()` picks it from the three.
  const boxes = [...(await page.locator('.card').all()), page.locator('.layout').last()]
  // Left and right gaps have to match: a box that took the full width and added its margin to it
  // would stick out on the right. The cards expect the same with `autoflex` and without.
  expect(await Promise.all(boxes.map(gaps))).toEqual([
    [16, 16],
    [16, 16],
    [20, 20],
  ])
})

test.each([false, true])('labels stand where their design says, with "shown as a link" %s', async (blink) => {
  const label = (textalign: string) => ({
    ...{ type: 'label', key: textalign, display: 'block', textalign },
    options: { blink, displaytext: textalign },
  })
  // Without a margin of the form, text can reach the edges of the window, which the gaps of 0
  // below rely on.
  const page = await open({ form: { margin: '0' }, list: ['left', 'center', 'right'].map(label) })
  const gapsOf = (text: string) =>
    page.getByText(text, { exact: true }).evaluate((element) => {
      // A range measures the words themselves. The box of a block element is as wide as its
      // surroundings and would be the same for each alignment.
      const range = document.createRange()
      range.selectNodeContents(element)
      const { left, right } = range.getBoundingClientRect()
      return [Math.round(left), Math.round(innerWidth - right)]
    })
  expect((await gapsOf('left'))[0]).toBe(0)
  expect((await gapsOf('right'))[1]).toBe(0)
  const [before = 0, behind = 0] = await gapsOf('center')
  // Both gaps are rounded on their own, so 670.4 and 670.6 come out as 670 and 671.
  expect(Math.abs(before - behind)).toBeLessThan(2)
})

test('custom columns draw icons by any of their names', async () => {
  const names = ['el-icon-edit', 'qelu-common-suo', 'icon iconfont qelu-common-suo']
  const custom = names.map((iconname) => ({ type: 'icon', name: iconname, iconname, icontitle: iconname }))
  const column = { coltype: 'custom', key: 'c', field: 'c', visible: true, width: 300, options: { custom } }
  const page = await open({
    form: {},
    list: [{ type: 'table', key: 'g', name: 'g', datasource: 'gantt_tasks', showheader: 1, cols: [column] }],
  })
  for (const name of names) {
    // The table may draw the icon once in each of its rows; the first is enough.
    const icon = button(page, name).first().locator('i')
    const look = () => icon.evaluate((element) => getComputedStyle(element, '::before').maskImage)
    // Asks again until the mask has an address, as the element can be there before its style is.
    await expect.poll(look).toContain('url(')
  }
})

test('a template says so when its drawing fails inside a control of the kit, and the form works', async () => {
  // The card gives its slot no `row`, so reading `name` of it throws while the card draws its
  // content, not while the template itself is drawn.
  const temp = '<el-card><i slot-scope="scope">{{ scope.row.name }}</i></el-card>'
  const page = await open({
    form: {},
    list: [
      { type: 'usertmp', key: 'u', name: '清单', options: { temp } },
      { ...text, isfilter: true },
    ],
  })
  await page.getByText(/自定义组件\[清单]模板错误:.*row/).waitFor()
  await write(field(page, '名称'), '甲')
  // The text field is a filter, so its value arrives in `filterdata` under its key. That it does
  // shows that the failed template has not stopped the rest of the form.
  expect(await page.evaluate('activehost.filterdata.t')).toBe('甲')
})
