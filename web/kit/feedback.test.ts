// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { followPresses } from './after-click'
import { alertBox, closeToast, confirmBox, mask, toast } from './feedback'
import type { Mask } from './mask'
import { keepSecondClicks } from './second-click'
import { betweenWords } from './typed-keys'

// The real cleaner needs a real browser.
vi.mock('./markup', () => ({ safeMarkup: (html: string) => html.replace(/<img[^>]*>/, '') }))

/**
 * Resolves in a timer task of its own, so promise callbacks that are already waiting have run by
 * then.
 */
const nextTask = () => new Promise((resolve) => setTimeout(resolve))

beforeEach(async () => {
  document.body.innerHTML = ''
  // The keyboard comes back from the masks of the test before.
  await nextTask()
})

/**
 * The trimmed texts of what matches and isn't hidden by an inline `display: none`. Elements that
 * were only hidden stay in the document, and a plain query would still count them.
 */
const shown = (selector: string) =>
  [...document.querySelectorAll<HTMLElement>(selector)]
    .filter((element) => element.style.display !== 'none')
    .map((element) => element.textContent?.trim())

// The newest mask gives the text on show. `second` is closed twice on purpose: the extra call must
// not use up the mask that `first` still holds, so 读取 comes back and stays until its own close.
test('overlapping masks end with the last one', async () => {
  const first = mask('读取')
  const second = mask('保存')
  await vi.waitFor(() => expect(shown('.el-loading-mask')).toEqual(['保存']))
  second.close()
  second.close()
  await vi.waitFor(() => expect(shown('.el-loading-mask')).toEqual(['读取']))
  first.close()
  await vi.waitFor(() => expect(shown('.el-loading-mask')).toEqual([]))
})

// A mask that comes between `pointerdown` and `click` lets the pointer through until that click
// has arrived, then covers again. Without this the button pressed beforehand would lose its click
// to the cover.
test('who was pressing a button when a mask came has pressed it, and whoever comes later has not', async () => {
  followPresses()
  const press = (...types: string[]) => {
    for (const type of types) document.body.dispatchEvent(new PointerEvent(type, { bubbles: true }))
  }
  press('pointerdown')
  const { close } = mask('读取')
  const cover = document.querySelector<HTMLElement>('.el-loading-mask')
  press('pointerup')
  expect(cover?.style.pointerEvents).toBe('none')
  press('click')
  await vi.waitFor(() => expect(cover?.style.pointerEvents).toBe(''))
  close()

  // A context menu ends the press without a click, so there is nothing to wait for and the cover
  // takes the pointer at once.
  press('pointerdown', 'contextmenu')
  const beneathMenu = mask('读取')
  expect(document.querySelector<HTMLElement>('.el-loading-mask')?.style.pointerEvents).toBe('')
  beneathMenu.close()

  let later: Mask | undefined
  // This mask opens from within the click itself. The press is over by then, so the cover must not
  // stay open for a further one.
  document.body.addEventListener('click', () => (later = mask('保存')), { once: true })
  press('pointerdown', 'pointerup', 'click')
  expect(document.querySelector<HTMLElement>('.el-loading-mask')?.style.pointerEvents).toBe('')
  later?.close()
})

// While a mask is up, these events lose their default and never reach a listener on `window`.
// After `close` a drop passes both ways again, which the single call of `heard` shows.
test('keys and files that are meant for the whole page wait until the mask has gone', () => {
  const heard = vi.fn()
  const send = (type: string) => {
    const event = new Event(type, { bubbles: true, cancelable: true })
    document.body.dispatchEvent(event)
    return event.defaultPrevented
  }
  for (const type of ['keydown', 'paste', 'drop']) window.addEventListener(type, heard)
  const { close } = mask('保存')
  expect(['keydown', 'paste', 'drop'].map(send)).toEqual([true, true, true])
  expect(heard).not.toHaveBeenCalled()
  close()
  expect(send('drop')).toBe(false)
  expect(heard).toHaveBeenCalledOnce()
})

// Digits belong together: if a mask swallowed the first one, those that follow at once are refused
// too, since 125 would otherwise arrive as 25. Only a pause lets a new number begin.
test('a number is typed as a whole or not at all, whenever a mask comes and goes', async () => {
  const type = (key: string) => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    document.body.dispatchEvent(event)
    return !event.defaultPrevented
  }
  const show = vi.fn()
  betweenWords(show, 20)
  expect(type('1')).toBe(true)
  // 60 ms is well past the 20 that were given, yet `show` still waits, because a key was typed
  // just before.
  await new Promise((resolve) => setTimeout(resolve, 60))
  expect(show).not.toHaveBeenCalled()
  await vi.waitFor(() => expect(show).toHaveBeenCalled())

  const { close } = mask('保存')
  type('1')
  close()
  expect([type('2'), type('5')]).toEqual([false, false])
  await new Promise((resolve) => setTimeout(resolve, 600))
  expect(type('7')).toBe(true)

  // Even a mask that closes at once, with no key typed under it, keeps the next digits out, and
  // one task later they are still refused.
  mask('保存').close()
  expect([type('1'), type('2')]).toEqual([false, false])
  await nextTask()
  expect(type('5')).toBe(false)
})

// The columns after the name are the click count of the press on the mask (0 for no press),
// whether the field lies under that press, and whether the field has the focus in the end.
test.each([
  ['goes back to its field after a mask', 0, false, true],
  ['does not when another field was clicked meanwhile', 1, false, false],
  ['does when that very field was clicked', 1, true, true],
  ['does after a double click', 2, false, true],
])('the keyboard %s', async (_, detail, isClicked, isBack) => {
  keepSecondClicks()
  const field = document.body.appendChild(document.createElement('div'))
  field.tabIndex = 0
  // As in a text with formats, the click meets a paragraph of it.
  const paragraph = field.appendChild(document.createElement('p'))
  // There is no layout here to find elements by position, so the row decides what lies beneath the
  // cover. The paragraph comes first, so the field has to be recognised by something inside it.
  document.elementsFromPoint = () => (isClicked ? [paragraph, field] : [])
  const press = (target: Element, detail: number) => {
    for (const type of ['pointerdown', 'mousedown'])
      target.dispatchEvent(new MouseEvent(type, { detail, bubbles: true }))
  }
  // The first press of a possible double click, made before the mask. In the last row the cover
  // gets the second one, with a `detail` of 2, which must not pass for a choice of another place.
  press(paragraph, 1)
  field.focus()
  const { close } = mask('保存')
  const cover = document.querySelector('.page-mask')
  if (cover && detail) press(cover, detail)
  close()
  // The focus comes back in a later task than `close`, so checking at once would be too early.
  await nextTask()
  expect(document.activeElement === field).toBe(isBack)
})

// The first text holds nothing but a line break and is drawn without the cleaner. The second has
// other tags and goes through the mocked one, which takes out the image and leaves the bold text.
test('toasts draw line breaks, and other markup once it is cleaned', async () => {
  await toast('第一行<br/>第二行', 'error', 3000)
  await toast('<b>好</b><img src=x onerror=alert(1)>', 'info', 3000)
  const contents = [...document.querySelectorAll('.el-message__content')].map((content) => content.innerHTML)
  expect(contents).toEqual(['第一行<br>第二行', '<b>好</b>'])
})

// Both texts are short, so each would stay the full 3000 ms. `waitFor` gives up sooner than that
// by default, so the message can't have gone merely because its time was over.
test('only the message that is true no more goes before its time', async () => {
  for (const text of ['单元格已留空', '不能为空']) await toast(text, 'warning', 3000)
  closeToast('不能为空')
  await vi.waitFor(() => expect(shown('.el-message')).toEqual(['单元格已留空']))
})

// Both boxes are asked for at once, but the second waits for the first to be answered. The tags
// show up in `textContent`, which proves that they were drawn as text and not read as markup.
test('boxes come one after another, as plain text', async () => {
  const answers = [alertBox('<b>一</b>', '确定'), alertBox('二', '确定')]
  for (const text of ['<b>一</b>', '二']) {
    await vi.waitFor(() => expect(shown('.el-message-box__message').at(-1)).toBe(text))
    ;[...document.querySelectorAll<HTMLElement>('.el-message-box__btns button')].at(-1)?.click()
  }
  await Promise.all(answers)
})

// Closing by the cross must give `false`; a rejected promise would fail the `await`.
test('a question that is closed is not confirmed', async () => {
  const answer = confirmBox({ text: '删除?', title: '提示', ok: '确定', cancel: '取消' })
  await vi.waitFor(() => expect(shown('.el-message-box__title').at(-1)).toBe('提示'))
  document.querySelector<HTMLElement>('.el-message-box__headerbtn')?.click()
  expect(await answer).toBe(false)
})

test('a question that is over goes by itself, and only that', async () => {
  const ask = (text: string, over?: Promise<void>) =>
    confirmBox({ text, title: '提示', ok: '确定', cancel: '取消', ...(over && { over }) })
  const texts = () => shown('.el-message-box__message')
  // Replaced as soon as the promise below is made, since its executor runs at once.
  let end = () => {}
  const answer = ask('还在保存', new Promise((done) => (end = done)))
  await vi.waitFor(() => expect(texts()).toContain('还在保存'))
  // Never answered. It has no `over` of its own, so the end of the other question must leave it
  // standing.
  void ask('删除?')
  await vi.waitFor(() => expect(texts()).toContain('删除?'))
  end()
  expect(await answer).toBe(false)
  await vi.waitFor(() => expect(texts()).not.toContain('还在保存'))
  expect(texts()).toContain('删除?')
})
