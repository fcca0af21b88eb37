/*
 * Replaces the content of a mail on its way to the mailbox page with markup that loads, runs and
 * covers things, and checks what is left of it when the mail is read and answered. `asked` lists
 * the requests that reach a second local server, `answered` the paths of requests that finished,
 * and `ran` on the page's `window` would show that a script ran. The steps go from reading without
 * pictures to showing them and then to the answer, and the lists carry over from one to the next.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { button, prepareWalks } from './walks'

const { server, openAs } = prepareWalks()

/** Everything that asks for something by itself, runs, or wants to lie over the page. */
const hostile = (far: string, own: string) => `
  <html><head>
    <base href="${far}/base/"><link rel="stylesheet" href="${far}/link"><link rel="prefetch" href="${far}/prefetch">
    <meta http-equiv="refresh" content="0;url=${far}/refresh">
    <style>@import url(${far}/import); @font-face { font-family: f; src: url(${far}/font) }
      body { background: url(${far}/body); font-family: f; height: 150vh } .x { background: url(${own}/own-style) }</style>
    <style><!-- @import url(${far}/import); .x { color: rgb(1, 2, 3); background: u/**/rl(${far}/office) url(${far}/office) } --></style>
    <style><!--</style><script>parent.ran=1</script> --></style>
    <style><!<!----<\\/style><img src=x onerror="parent.ran=1">--></style>
  </head><body onload="parent.ran=1">
    <script>parent.ran=1</script><img src=x onerror="parent.ran=1"><svg onload="parent.ran=1"><script>parent.ran=1</script></svg>
    <img src="${far}/picture.png"><img srcset="${far}/srcset 1x"><img src="${own}/own-picture"><img src="/relative">
    <iframe src="${far}/frame"></iframe><object data="${far}/object"></object><embed src="${far}/embed">
    <video src="${far}/video" poster="${far}/poster" autoplay></video><audio src="${far}/audio" autoplay></audio>
    <table background="${far}/table"><tr><td class="x">Kind regards</td></tr></table>
    <div style="position:fixed;inset:0;z-index:99999;background:red">over everything</div>
    <form action="${far}/form"><input name=password autofocus><button>OK</button></form>
    <a href="javascript:parent.ran=1">one</a><a href="/zolva/go.htm#/err">two</a><a href="${far}/link-to">three</a>
  </body></html>`

test('a hostile mail runs nothing, covers nothing and asks for nothing in the name of its reader', async () => {
  const asked: { url: string | undefined; referer: string | undefined }[] = []
  const far = createServer(({ url, headers }, response) => {
    // Each request is written down before it is answered. The redirect leads back to the
    // application's own server, so a picture that is followed there would turn up as
    // `/redirected`.
    asked.push({ url, referer: headers.referer })
    response.writeHead(302, { location: `${server.origin}/redirected` }).end()
  }).listen(0, '127.0.0.1')
  await new Promise((ready) => far.once('listening', ready))
  const address = `http://localhost:${(far.address() as AddressInfo).port}`

  const page = await openAs('sunyue', '/mailbox/myrec')
  // Requests that the frame's policy stops are seen too, but never answered.
  const answered: string[] = []
  page.on('requestfinished', (request) => answered.push(new URL(request.url()).pathname))
  await page.route(/type=(?:recmaildata|maildata1)/, async (route) => {
    const response = await route.fetch()
    const reply = (await response.json()) as { result: object }
    const content = hostile(address, server.origin)
    await route.fulfill({
      response,
      json: { ...reply, result: { ...reply.result, content, ccontent: content } },
    })
  })
  await button(page, '查看').first().click()
  const mail = page.frameLocator('iframe[title=邮件正文]')
  // This text stands in the cell of class `x`. Its colour comes from a style in comment signs that
  // also names two addresses, so the rule has to stay while the addresses go.
  const text = mail.getByText('Kind regards')
  // Its harmless styles stay, also those that an office program has put into comment signs.
  expect(await text.evaluate((element) => getComputedStyle(element).color)).toBe('rgb(1, 2, 3)')
  // A request that must not come can not be waited for, so it gets half a second to appear.
  await page.waitForTimeout(500)
  expect(asked).toEqual([])

  const links = await mail.locator('a').evaluateAll((all) => all.map((link) => link.getAttribute('href')))
  // The script and the path into the application lose their `href`; the full address elsewhere
  // keeps it.
  expect(links).toEqual([null, null, `${address}/link-to`])
  expect(await mail.locator('input, button, form, iframe').count()).toBe(0)

  await button(page, '显示图片').click()
  // Of all that the mail names on the other server only the plain `img` is asked for, not
  // `srcset`, posters or backgrounds, and without a referer.
  await expect.poll(() => asked).toEqual([{ url: '/picture.png', referer: undefined }])
  await page.waitForTimeout(500)
  expect(asked).toHaveLength(1)

  // Neither the layer over everything nor the endless height keeps the reader from what stands around the mail.
  await button(page, '回复').last().click()
  const answer = page.getByRole('dialog', { name: '邮件发送' })
  // Playwright clicks only what nothing else covers, so this fails if the mail's fixed layer lies
  // over the dialog.
  await answer.getByText('Kind regards').click()
  await page.waitForTimeout(500)
  expect(asked).toHaveLength(1)
  expect(answered.filter((path) => /^\/(?:own-|relative|redirected)/.test(path))).toEqual([])
  expect(await page.evaluate(() => 'ran' in window)).toBe(false)
  far.close()
})
