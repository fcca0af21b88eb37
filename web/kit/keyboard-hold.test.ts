// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { holdKeyboard, isMovedByMask } from './keyboard-hold'

// The timers of both holds run during this wait. The field has the keyboard again by then, so it
// drops out of the lenders before endLoans could send it a focusout that counts.
test('nobody has left a field that the page itself enters again behind a mask', async () => {
  document.body.innerHTML = '<input><div style="z-index: 9"></div>'
  const [field, mask] = [document.querySelector('input'), document.querySelector('div')]
  let timesLeft = 0
  field?.addEventListener('focusout', () => (timesLeft += Number(!isMovedByMask())))
  field?.focus()
  holdKeyboard(mask ?? undefined)
  expect(document.activeElement).toBe(document.body)
  holdKeyboard(undefined)
  field?.focus()
  await new Promise((later) => setTimeout(later, 5))
  expect([document.activeElement, timesLeft]).toEqual([field, 0])
})
