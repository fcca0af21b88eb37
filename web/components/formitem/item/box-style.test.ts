// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { formRenderers } from '../form-renderers'
import { boxStyle } from './box-style'

test.each([
  [{ type: 'text' }, false, {}],
  [{ type: 'text', margin: '1px', margin1: '2px' }, true, { margin: '2px' }],
  [{ type: 'table', height: '200px' }, false, { height: 'auto', minHeight: '0' }],
  [{ type: 'view', height: 200 }, false, { height: '200px', minHeight: 'min-content' }],
  [
    { type: 'affix', offsettop: 5 },
    false,
    {
      position: 'sticky',
      top: '5px',
      zIndex: 10,
      background: 'var(--page)',
      maxHeight: '50%',
      overflow: 'auto',
    },
  ],
  [{ type: 'card', cardstyle: 'color:red;no;a:b:c' }, false, { color: 'red' }],
  [
    { type: 'card', display: 'inline-block', cardwidth: '30%' },
    false,
    { display: 'inline-block', inlineSize: '30%' },
  ],
  [
    { type: 'text', autoflex: true, display: 'block' },
    false,
    { display: 'flex', flex: '1', flexDirection: 'inherit', width: '100%' },
  ],
])('the box of %j, on a phone %s', (config, isPhone, expected) => {
  // The whole style is compared, so settings that the design leaves blank must be absent and not
  // empty: a bare text gives {}. On a phone margin1 replaces margin, hence 2px. With autoflex, the
  // designed block gives way to flex, and the width is 100% because none is set; a margin would
  // turn that into var(--full-width).
  expect(boxStyle(formRenderers.find(config.type), config, isPhone)).toEqual(expected)
})
