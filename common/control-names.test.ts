/*
 * Checks that lists are renamed in the order of the design, nested ones included: the second
 * "table" becomes "table3", since a later control holds "table2".
 */
import { expect, it } from 'vitest'
import { nameListsApart } from './control-names'

it('gives every list of a design a name of its own; the first keeps the one that scripts know', () => {
  const named = (name: string, type = 'table') => ({ type, name })
  const controls = [
    named('table'),
    { items: [named('table'), named('table2')] },
    named('table'),
    named('', 'card'),
  ]
  // Renames in place, so the same objects are read afterwards.
  nameListsApart(controls)
  const names = [controls[0], ...(controls[1] as { items: object[] }).items, controls[2], controls[3]]
  expect(names.map((control) => (control as { name: string }).name)).toEqual([
    'table',
    'table3',
    'table2',
    'table4',
    '',
  ])
})
