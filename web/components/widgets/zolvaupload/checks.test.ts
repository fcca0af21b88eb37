// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { pictureFaults, pictureQuality, refusalOf } from './checks'

const mib = 1024 ** 2

test.each([
  [{ accept: '.docx,.jpg' }, 'a.JPG', 1, undefined],
  [{ accept: '.docx,.jpg' }, 'a.png', 1, '文件a.png不允许上传'],
  [{ accept: 'image/*' }, 'a.webp', 1, undefined],
  [{ accept: 'image/*' }, 'a.heic', 1, '文件a.heic不允许上传'],
  [{ accept: '.docx' }, 'docx', 1, '文件docx不允许上传'],
  [{ maxsize: 2 }, 'a.txt', 2 * mib, undefined],
  [{ maxsize: 2 }, 'a.txt', 2 * mib + 1, '文件大小不允许超过2M'],
  [{ ocrtype: 'invoice' }, 'a.ofd', 1, undefined],
  [{ ocrtype: 'invoice' }, 'a.docx', 1, '发票文件必须是图片/pdf/ofd类型之一'],
  [{ ocrtype: 'ocrcard' }, 'a.pdf', 1, '上传文件必须是图片'],
])('%j and %s of %i bytes', (settings, name, size, expected) => {
  // Empty and zero settings switch their checks off, so a row meets only the rules it sets.
  const usual = { accept: '', maxsize: 0, isPictureText: false, ocrtype: '' }
  expect(refusalOf({ name, size }, { ...usual, ...settings })).toBe(expected)
})

test('pictures in fields are small', () => {
  // 200 KiB is about 0.195 MiB, below the 200 / 1000 that the limit becomes.
  expect(pictureFaults({ type: 'image/png', size: 200 * 1024 }, 200)).toEqual([])
  expect(pictureFaults({ type: 'text/plain', size: 300 * 1024 }, 200)).toHaveLength(2)
  // Exactly 2 or 4 MiB stays in the lower step, while exactly 8 MiB already enters the highest.
  const sizes = [100 * 1024, 2 * mib, 2 * mib + 1, 4 * mib, 8 * mib - 1, 8 * mib]
  expect(sizes.map(pictureQuality)).toEqual([0.4 / 8, 0.4 / 20, 0.3 / 20, 0.3 / 20, 0.2 / 20, 0.1 / 20])
})
