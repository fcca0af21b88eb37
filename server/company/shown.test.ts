/*
 * Runs shownParts over a table of partial fields and stored values, and expects plain strings for
 * the names of choices and objects with "typed" for other text.
 */
import { expect, test } from 'vitest'
import type { ModelField } from './model'
import { shownParts } from './value-words'

const region = { choices: [{ code: '1', name: '华东' }] }

test.each<[Partial<ModelField>, string, unknown[]]>([
  [{ datePattern: 'HH:mm' }, '09:31:00', [{ typed: '09:31' }]],
  [{ datePattern: 'HH:mm' }, '下午，见通知', [{ typed: '下午，见通知' }]],
  [region, '1,新区', ['华东', { typed: '新区' }]],
  [region, '北区,新区', [{ typed: '北区,新区' }]],
  [{ ...region, isSeveral: false }, '1,5 mm', [{ typed: '1,5 mm' }]],
  [{ drawnAs: 'secret' }, '6222', [{ typed: '••••••' }]],
  [{}, '[["浙江","杭州"],["上海"]]', [{ typed: '浙江 / 杭州' }, { typed: '上海' }]],
  [{}, '<p>先断电</p><ol><li>取下 &lt;盖板&gt;</li></ol>', [{ typed: '先断电\n• 取下 <盖板>' }]],
  [{}, '张伟 <zhang@example.com>', [{ typed: '张伟 <zhang@example.com>' }]],
])('a field with %j shows %s as %j', (field, value, shown) => {
  // The case's field is spread last, so it can replace the defaults, such as the type.
  expect(shownParts({ name: 'f', title: '', type: 'text', ...field }, value)).toEqual(shown)
})
