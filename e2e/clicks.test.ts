import { expect, test } from 'vitest'
import { Clicker, openAnew } from './clicks'
import { signIn } from './harness'
import { prepareWalks } from './walks'

interface Entry {
  cname: string
  cpage: string
  items: Entry[]
}

const entriesIn = (entries: readonly Entry[]): Entry[] =>
  entries.flatMap((entry) => [...(entry.cpage ? [entry] : []), ...entriesIn(entry.items)])

/** Buttons that do nothing, and why that is right. */
const idle: Record<string, readonly string[]> = {
  // A preview of the frame, which has no functions open.
  '#/mainformset?key=demo': ['首页'],
  // Nothing is typed, and all mails are shown.
  '#/mailbox/myrec': ['搜索'],
}

/** What a designer adds by pressing everything comes without its data, and is saved so. Its name stands in a script. */
const lacksData = /事件脚本中的数据 \w+ 不在此设计中|数据源\[\w+\]不存在/

/** `widgets.test.ts` presses what stands there. */
const gallery = '#/show?formid=gallery'

const { server, openPage } = prepareWalks()

/** By page. What one person has pressed, the next ones leave out: they press what they alone are offered. */
const pressed = new Map<string, Set<string>>()

test.for([
  // From outside the company.
  ['hezuo', '/loginform'],
  ['sunyue', '/login'],
  ['zhangwei', '/login'],
  ['sheji', '/login'],
  ['admin', '/login'],
])('every button that %s is offered first does something', async ([user = '', entrance = '']) => {
  const page = await openPage()

  async function enter(): Promise<Entry[]> {
    await openAnew(page, server.page(entrance))
    const menu = page.waitForResponse(/getmenu/)
    await signIn(page, user)
    return entriesIn(((await (await menu).json()) as { result: Entry[] }).result)
  }
  const entries = await enter()
  const clicker = new Clicker(page, enter)
  for (const { cpage } of entries) {
    if (cpage === gallery) continue
    const known = pressed.get(cpage) ?? new Set(idle[cpage])
    // Functions are pressed on their own pages.
    for (const { cname } of entries) known.add(cname)
    pressed.set(cpage, known)
    await clicker.press(server.page(cpage.slice(1)), known)
  }
  await page.close()
  expect(clicker.faults.filter((fault) => !lacksData.test(fault))).toEqual([])
})
