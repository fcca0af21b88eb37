// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { certificateTexts } from './certificate'

const name = { left: 300, top: 380, size: 20, bind: true, field: 'name' }
/**
 * The last item has neither text nor field, so it must drop out.
 */
const config = (more: object) => ({
  options: { options: [name, { left: 2, top: 4, text: '编号' }, { text: '', field: '' }], ...more },
})

// 400 / 800 halves 300 and 380. A zero oriwidth gives Infinity and a zero width gives 0; neither
// is a usable scale, so places stay as designed.
it.each([
  [{ width: 400, oriwidth: 800 }, [150, 190]],
  [{ width: 400, oriwidth: 0 }, [300, 380]],
  [{ width: 0, oriwidth: 800 }, [300, 380]],
])('places texts on a picture of %j', (sizes, place) => {
  const [first, ...others] = certificateTexts(config(sizes), { name: '李明' })
  expect([first?.left, first?.top]).toEqual(place)
  expect(first).toMatchObject({ text: '李明', size: 20 })
  expect(others.map(({ text }) => text)).toEqual(['编号'])
})

it('shows designers which texts come from a row, and nothing for an empty field', () => {
  expect(certificateTexts(config({}), undefined)[0]?.text).toBe('数据绑定')
  // A row that lacks the field is still a row, so no placeholder appears.
  expect(certificateTexts(config({}), {})[0]?.text).toBe('')
})
