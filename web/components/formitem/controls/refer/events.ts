/*
 * Declares the scripts of a reference: on its button, before the look-up and after it. `{key}` in
 * a method name is the control's key, so the key `r` gives `refbtn_r_beforeref`, the name under
 * which the item holds the script.
 */
import type { EventScript } from '@/lib/scripts/events'

export const referEvents: readonly EventScript[] = [
  {
    key: 'clickevent',
    click: true,
    method: 'refbtn_{key}_click',
    params: ['referinfo'],
    async: true,
    evenBlank: true,
    fault: '挂载[{name}]参照按钮点击事件出错:',
  },
  {
    key: 'beforerefer',
    method: 'refbtn_{key}_beforeref',
    params: ['refertype', 'fieldname'],
    async: true,
    evenBlank: true,
    // Without its condition the list would offer too much.
    throws: true,
    fault: '挂载[{name}]参照前事件出错:',
  },
  {
    key: 'afterrefer',
    method: 'refbtn_{key}_afterref',
    params: ['refertype', 'fieldname'],
    async: true,
    evenBlank: true,
    fault: '挂载[{name}]参照后事件出错:',
  },
]
