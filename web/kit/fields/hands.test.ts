// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { followHands, followWriter, isWriting } from './hands'

test('who has begun to write still does while another window has the keyboard, and when it is back', () => {
  followHands()
  document.body.innerHTML = '<input inputmode="decimal"><input>'
  const [box, next] = document.querySelectorAll('input')
  box?.focus()
  box?.dispatchEvent(new InputEvent('input', { bubbles: true }))
  // The box stays the active element while the document has no focus, which counts as an
  // interruption: the change below doesn't end the writing.
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(false)
  box?.dispatchEvent(new Event('change', { bubbles: true }))
  expect(isWriting()).toBe(true)
  hasFocus.mockReturnValue(true)
  box?.dispatchEvent(new FocusEvent('focusin', { bubbles: true }))
  expect(isWriting()).toBe(true)
  next?.focus()
  expect(isWriting()).toBe(false)
  // Whoever clicks into a box is about to write there.
  const hasGoneOn = followWriter()
  expect(hasGoneOn()).toBe(false)
  // This box has the keyboard already and nothing is typed in it, so the press alone raises the
  // count that followWriter compares.
  next?.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))
  expect(hasGoneOn()).toBe(true)
})
