import type { Locator, Page } from 'playwright-core'

/** What people's hands do, and `fill` and `click` don't. */

/** Writes a word as input methods do: its letters are composed first. Without a word it is given up. */
export async function compose(page: Page, letters: string, word = ''): Promise<void> {
  const input = await page.context().newCDPSession(page)
  for (let end = 1; end <= letters.length; end++) {
    await input.send('Input.imeSetComposition', {
      text: letters.slice(0, end),
      selectionStart: end,
      selectionEnd: end,
    })
  }
  if (word) await input.send('Input.insertText', { text: word })
  else await input.send('Input.imeSetComposition', { text: '', selectionStart: 0, selectionEnd: 0 })
  await input.detach()
}

/** Clicks where the target stands now, twice. What the first click brings there gets the second one. */
export async function doubleClick(target: Locator, position?: { x: number; y: number }): Promise<void> {
  const { mouse } = target.page()
  await target.hover({ position })
  for (const clickCount of [1, 2]) {
    await mouse.down({ clickCount })
    await mouse.up({ clickCount })
    await target.page().waitForTimeout(100)
  }
}

/** A hand moves a little while it clicks. */
export async function clickUnsteadily(target: Locator): Promise<void> {
  const { mouse } = target.page()
  const place = await target.boundingBox()
  if (!place) throw new Error('It is out of sight')
  const [x, y] = [place.x + place.width / 2, place.y + place.height / 2]
  await mouse.move(x, y)
  await mouse.down()
  await mouse.move(x + 3, y + 1)
  await mouse.up()
}

/** Drags from the middle of the target by so many pixels. `meanwhile` happens before it is let go. */
export async function dragBy(
  target: Locator,
  [right, down]: readonly [number, number],
  meanwhile?: () => Promise<void>,
): Promise<void> {
  const { mouse } = target.page()
  const place = await target.boundingBox()
  if (!place) throw new Error('It is out of sight')
  const [x, y] = [place.x + place.width / 2, place.y + place.height / 2]
  await mouse.move(x, y)
  await mouse.down()
  await mouse.move(x + right / 2, y + down / 2, { steps: 3 })
  await mouse.move(x + right, y + down, { steps: 3 })
  await meanwhile?.()
  await mouse.up()
}
