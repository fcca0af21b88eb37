// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { choose } from './choose'

it('hands the classes to the embedding page and closes its window', () => {
  const field = { setValue: vi.fn() }
  const frame = { close: vi.fn() }
  const zolvaComponents = new Map<string, object>([
    ['txt_img', field],
    ['frm_mywindow', frame],
  ])
  // Three classes go in: "icon" is dropped, and the other two come out in their order.
  const glyph = document.createElement('i')
  glyph.className = 'icon iconfont qelu-common-guanbi'

  choose(glyph, { zolvaComponents })
  expect(field.setValue).toHaveBeenCalledWith('iconfont qelu-common-guanbi')
  expect(frame.close).toHaveBeenCalledOnce()

  // This window has no registry of components, so the optional calls in choose end without doing
  // anything.
  expect(() => choose(glyph, window)).not.toThrow()
})
