/*
 * Checks how joinConditions narrows a list: which parts get brackets, where a leading "or"
 * attaches, and which texts it refuses.
 */
import { expect, test } from 'vitest'
import { joinConditions } from './join'

// An "or" inside quotes, braces or a longer word must not bring brackets, but "1or" must: without
// them "a=1 and b=1or 1=1" would let everything through.
test.each([
  [{}, ''],
  [{ where: ' and m.a = 1 ' }, 'm.a = 1'],
  [
    { lock: 'a=1', lockwhere: '', where: "AND ( b like N'%x or y%' or c=2 ) and d=3" },
    "a=1 and ( b like N'%x or y%' or c=2 ) and d=3",
  ],
  [{ lock: 'a=1 OR b=2', where: 'c=3' }, '(a=1 OR b=2) and c=3'],
  [{ lock: 'a=1', where: 'b=2 or(1=1)' }, 'a=1 and (b=2 or(1=1))'],
  [{ lock: 'a=1', where: 'b=1or 1=1' }, 'a=1 and (b=1or 1=1)'],
  [{ lock: 'a=1', where: "b='it''s (' or c=1" }, "a=1 and (b='it''s (' or c=1)"],
  [{ lock: 'a=1', where: 'or b=2' }, 'a=1 and b=2'],
  [{ lock: 'a=1', lockwhere: 'or b=2' }, 'a=1 and b=2'],
  [{ lock: 'a=1', lockwhere: 'b=2', where: 'or c=3' }, 'a=1 and (b=2 or c=3)'],
  [
    { lock: 'a=1', where: '{or}=2 and m.or=3 and order_no=4 and ordate is null' },
    'a=1 and {or}=2 and m.or=3 and order_no=4 and ordate is null',
  ],
  [{ lock: 'a=1', where: 'false' }, 'false'],
])('%j becomes %s', (parts, joined) => {
  expect(joinConditions(parts)).toBe(joined)
})

// "a=1) or (1=1" has as many opening as closing brackets, yet fails because the depth drops below
// zero.
test.each(["a='x", 'a=1) or (1=1', '(a=1', "a='x' ' or 1=1"])('the broken part %s is an error', (where) => {
  expect(() => joinConditions({ lock: 'b=2', where })).toThrow(where)
})
