/*
 * Makes the sheets from the real icon tables and checks by pattern that a class carries its
 * drawing: an outline, a filled shape, or a kit icon under its word.
 */
import { expect, it } from 'vitest'
import { makeSheets } from './icon-sheets'

it('draws platform icons, filled ones and the words of the older kit', async () => {
  const sheets = await makeSheets()
  const common = sheets.get('iconfont-common') ?? ''
  expect(common).toMatch(
    /\.qelu-common-jiaxingshoucang\{--icon:url\("data:image\/svg[^"]*fill='none'[^"]*<path/,
  )
  expect(common).toMatch(/\.qelu-common-jiaxingshoucangtianchong\{--icon:url\("[^"]*fill='%23000'/)
  expect(sheets.get('iconfont-modal')).toMatch(/\.el-icon-star-off\{--icon:url\("[^"]*<path/)
})
