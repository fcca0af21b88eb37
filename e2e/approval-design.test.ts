/*
 * Drives the workflow designer in a browser as a designer, and submits orders as a clerk. The
 * first test moves a node of the request flow about and never saves it. The second gives the order
 * flow a branch, tries it and publishes it, and needs its steps in that order: one order has to be
 * on its way before the publishing, two come after it, and `branchOf` then reads from each order's
 * progress view which flow it follows.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { dragBy, moveFinger, write } from './hands'
import { button, field, link, prepareWalks, submitOrder } from './walks'

const { server, openAs } = prepareWalks()

const node = (page: Page, name: string | RegExp) => page.getByRole('group', { name })
const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })

/** What the progress view says of the new branch, if the order's flow has it. */
async function branchOf(page: Page, key: string): Promise<string | null> {
  // Leaving the app first unloads whatever flow was shown, so the node awaited below can't be one
  // of the order looked at before.
  await page.goto('about:blank')
  await page.goto(server.page(`/workflow?flowview=1&voucherno=order&keyid=${key}`))
  // `count` doesn't wait. Without this node, which the flow has with or without the branch, a view
  // still loading would pass for one that lacks it.
  await node(page, /销售经理审批/).waitFor()
  const branch = node(page, /^大额订单/)
  return (await branch.count()) ? branch.getAttribute('aria-label') : null
}

test('a drag moves a node, Escape and Ctrl+Z bring it back, and a swipe scrolls', async () => {
  const page = await openAs('sheji', '/workflow?voucherno=request')
  const moved = node(page, /部门主管审批/)
  await moved.waitFor()
  /** Where the node has gone on its canvas, and how far that has scrolled. */
  const whereabouts = () =>
    moved.evaluate((box) => {
      // `e` and `f` are the shifts to the right and down in the computed matrix, in pixels.
      const { e: x, f: y } = new DOMMatrix(getComputedStyle(box).transform)
      return [x, y, box.closest('.area')?.scrollTop]
    })
  const [x, y] = [240, 190]
  expect(await whereabouts()).toEqual([x, y, 0])

  await dragBy(moved, [60, 80], () => page.keyboard.press('Escape'))
  expect(await whereabouts()).toEqual([x, y, 0])
  await dragBy(moved, [60, 80])
  expect(await whereabouts()).toEqual([x + 60, y + 80, 0])
  await page.keyboard.press('Control+z')
  expect(await whereabouts()).toEqual([x, y, 0])

  // With the third argument the finger takes the node along, to 300, 270; the swipe without it
  // leaves the node there and scrolls the canvas.
  await moveFinger(moved, [60, 80], 400)
  expect(await whereabouts()).toEqual([x + 60, y + 80, 0])
  await moveFinger(moved, [0, -100])
  const [, top, scrolled] = await whereabouts()
  expect([top, Number(scrolled) > 50]).toEqual([y + 80, true])

  // Settings open by a click alone, and what goes along by the next drag is the clicked node.
  expect(await dialog(page, '属性设定').count()).toBe(0)
  await page.mouse.click(600, 700, { button: 'right' })
  await page.getByRole('menuitem', { name: '全选' }).click()
  await moved.click()
  await dialog(page, '属性设定').waitFor()
  const other = node(page, /总经理审批/)
  // Everything was marked before the click on `moved`. Were it still so, this node would go down
  // by 40 as well.
  const before = await other.boundingBox()
  await dragBy(moved, [0, 40])
  expect(await other.boundingBox()).toEqual(before)
})

test('a branch for large orders is drawn, tried and published; orders on their way keep their old one', async () => {
  const clerk = await openAs('sunyue', '/show?formid=order')
  // Submitted before the branch exists; the last expectation needs it.
  const earlier = await submitOrder(clerk, server, '20000')

  const page = await openAs('sheji', '/workflow?voucherno=order')
  await node(page, /销售经理审批/).waitFor()
  await page.mouse.click(300, 450, { button: 'right' })
  await page.getByRole('menuitem', { name: '条件节点' }).click()
  // Found by its first name: once the node is renamed below, this locator matches it no more.
  const branch = node(page, /^条件节点/)
  await link(node(page, /销售经理审批/), branch)
  await link(branch, node(page, '结束节点'))

  await node(page, /销售经理审批/).click()
  const settings = dialog(page, '属性设定')
  await settings.waitFor()
  // Refused, as the new branch has no condition yet. The refusal moves the focus from the approval
  // node to the branch.
  await button(page, '保存').click()
  await page.getByText('未设置转入条件').waitFor()
  await expect.poll(() => branch.evaluate((box) => box === document.activeElement)).toBe(true)

  // What is open belongs to the marked node now.
  await write(field(settings, '节点名称'), '大额订单')
  await settings.getByRole('radio', { name: '人员', exact: true }).check()
  await button(settings, '添加人员1').click()
  const people = dialog(page, '人员选择')
  await people.getByRole('row', { name: '陈海宁' }).getByRole('checkbox').check()
  // Whoever looks for others keeps whom they have ticked.
  await write(people.getByRole('searchbox'), '李娜娜')
  await page.keyboard.press('Enter')
  // The row's going shows that the search has been answered; the tick has to outlast that.
  await people.getByRole('row', { name: '陈海宁' }).waitFor({ state: 'detached' })
  await button(people, '确 定').click()
  await button(settings, '转入条件条件设置').click()
  // 20000 meets this and 500 doesn't, which tells the two later orders apart.
  await write(field(dialog(page, '条件设定'), '自定义语句'), 'itotal > 10000')
  await button(dialog(page, '条件设定'), '确 定').click()
  await dialog(page, '条件设定').waitFor({ state: 'hidden' })
  await button(page, '保存').click()
  await page.getByText('保存成功').waitFor()

  await button(page, '流程测试').click()
  await write(field(page, '单据ID'), earlier)
  await write(field(page, '提交人'), 'sunyue')
  await button(dialog(page, '流程测试'), '提交').click()
  const way = page.getByRole('dialog', { name: /审批人查看/ })
  await way.getByRole('row', { name: '陈海宁' }).waitFor()
  await way.getByText('终审通过').waitFor()
  await page.keyboard.press('Escape')

  await button(page, '发布').click()
  await button(page, '确定').click()
  await page.getByText('发布成功').waitFor()

  const [large, small] = [await submitOrder(clerk, server, '20000'), await submitOrder(clerk, server, '500')]
  // The label holds name, approver and state where the order takes the branch, the bare name where
  // it passes by, and is null where the flow has no branch.
  expect(await branchOf(clerk, large)).toBe('大额订单 陈海宁 未处理')
  expect(await branchOf(clerk, small)).toBe('大额订单')
  expect(await branchOf(clerk, earlier)).toBeNull()
})
