// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { callOperation } from './request/operation'
import { store } from './store'
import { getLang, getLangData, inEveryLanguage, keepTable } from './translation'

vi.mock('./request/operation')
const ask = vi.mocked(callOperation)

/**
 * The key clangdef1 gives the language code clang1; cversion doesn't fit that pattern and is
 * passed over.
 */
const table = (clang1: string) => ({
  langset: [{ clangdef1: 'English', cversion: '2' }],
  langinfo: [
    { cdes: '保存', clang1 },
    { cdes: '删除', clang1: ' ' },
  ],
})

test('texts are translated by the stored table, which follows the server', async () => {
  store.set('zolva_lang', 'clang1')
  // No table is stored yet, so this miss is not kept; otherwise 保存 would stay untranslated below.
  expect(getLang('保存')).toBe('保存')
  store.set('zolva_lang', '')
  store.set('zolva_langdata', table('Save'))
  store.set('zolva_langver', '"1"')
  expect(getLang('保存')).toBe('保存')
  store.set('zolva_lang', 'clang1')
  expect(['保存', '删除', '打印'].map((text) => getLang(text))).toEqual(['Save', '删除', '打印'])
  // No row holds a text with its status: the row of 保存 is taken and " (502)" is put back behind
  // it.
  expect(['保存 (502)', '打印 (502)'].map((text) => getLang(text))).toEqual(['Save (502)', '打印 (502)'])

  // The stored "1" loses its quotes before it is compared, so the versions match and no table is
  // fetched.
  ask.mockResolvedValueOnce({ bsuc: true, result: '1' })
  await getLangData()
  expect(ask).toHaveBeenCalledOnce()

  // A table that does not arrive is asked for again at the next start.
  ask.mockResolvedValueOnce({ bsuc: true, result: '2' }).mockRejectedValueOnce(new Error('lost'))
  await expect(getLangData()).rejects.toThrow('lost')
  // The version is stored only after its table, so a lost table leaves the old one in place.
  expect(store.get('zolva_langver')).toBe('"1"')

  ask
    .mockResolvedValueOnce({ bsuc: true, result: '2' })
    .mockResolvedValueOnce({ bsuc: true, result3: table('Keep') })
  await getLangData()
  // 保存 was looked up before and keeps its answer, while inEveryLanguage reads the new rows
  // directly.
  expect([store.get('zolva_langver'), getLang('保存')]).toEqual(['2', 'Save'])
  expect(store.get('zolva_langdata')).toContain('Keep')
  expect(['保存', '打印'].map(inEveryLanguage)).toEqual([
    ['保存', 'Keep'],
    ['打印', '打印'],
  ])

  // 新增 was never looked up, so no kept answer hides its new row.
  keepTable({ langinfo: [{ cdes: '新增', clang1: 'New' }] })
  expect(getLang('新增')).toBe('New')
})
