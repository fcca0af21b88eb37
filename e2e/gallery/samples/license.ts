/*
 * Shows a license picture with texts laid at given points, one of them bound to the `name` of a
 * partner.
 */
import type { Sample } from '../sample'

/**
 * Spread first in each entry, so an entry's own values win.
 */
const item = { color: '#081AA4', size: 20, bold: true, black: false }

/**
 * `location.href` is read as the module loads, so it needs a browser page.
 */
const config = {
  type: 'license',
  key: 'l1',
  name: 'license_1',
  imgsrc: new URL('img/sqstemp.png', location.href).href,
  datasource: 'partner',
  options: {
    width: 480,
    oriwidth: 960,
    oriheight: 1320,
    options: [
      { ...item, left: 300, top: 380, bind: true, field: 'name' },
      { ...item, left: 145, top: 427, text: '20260101', color: '#0A8C61', bold: false },
      { ...item, left: 730, top: 1050, text: '2026/06/07', size: 12, color: '', bold: false },
      { ...item, left: 190, top: 470, text: '禾屿川', black: true },
      { ...item, left: 0, top: 0, text: '', field: '' },
    ],
  },
}

export const samples: Sample[] = [{ config, remotedata: { partner: [{ name: '李明' }, { name: '王芳' }] } }]
