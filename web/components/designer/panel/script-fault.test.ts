// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { styleFault } from './script-fault'

test.each([
  ['.a { color: red }\n@media print { .b { content: "}"; } /* { */ }', undefined],
  [".a::after { content: '\\'{' }", undefined],
  ['.a { color: red }\n.b { color: red;\n.c { color: blue }', { line: 2, sign: '{' }],
  ['.a { color: red }}\n.b {}', { line: 1, sign: '}' }],
  ['.a {}\n/* here\n.b {}', { line: 2, sign: '/*' }],
])('finds where the rest of a style sheet is lost: %j', (css, fault) => {
  expect(styleFault(css)).toEqual(fault)
})
