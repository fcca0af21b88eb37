// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, expectTypeOf, test } from 'vitest'
import { createHost } from './create-host'
import { formulaDialog } from './formula'
import { save } from './save'
import './testing'

// The type check holds these.
test('the type of a host has the members of its features alone, and features get what they need', () => {
  // The expectations on types are settled by the type checker. The call itself proves at run time
  // that a host can be made from one feature.
  const host = createHost({ features: [formulaDialog] })
  expectTypeOf(host.formulasetshow).toEqualTypeOf<boolean>()
  // Saving is not among the features here, so its member may be undefined.
  expectTypeOf(host.saving).toEqualTypeOf<boolean | undefined>()
  // @ts-expect-error Saving needs a whole form.
  expectTypeOf(() => createHost({ features: [save] })).toBeFunction()
})

test('scripts read on their host how it was opened', () => {
  const opened = { name: 'order', dialog: 1, dialogid: 'picked' }
  // The options beside features must come through under their own names.
  expect(createHost({ features: [], ...opened })).toMatchObject(opened)
})
