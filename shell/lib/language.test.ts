// @vitest-environment happy-dom
import './test-settings'
import { expect, test, vi } from 'vitest'
import { store } from './storage'

// Without a choice, zh-TW counts as Chinese, while de-AT leads to the column named English:
// clangdef2 without "def" is clang2.
test.each([
  ['', 'zh-TW', 'zh'],
  ['', 'de-AT', 'clang2'],
  ['clang1', 'zh-CN', 'clang1'],
])('with "%s" chosen on a phone that speaks %s the language is %s', async (chosen, phone, language) => {
  const langset = [{ clangdef1: 'Deutsch', clangdef2: 'English', cversion: '1' }]
  store('zolva_langdata', JSON.stringify({ langset }))
  store('zolva_lang', chosen)
  vi.spyOn(navigator, 'language', 'get').mockReturnValue(phone)
  // The module reads the stored choice and table once, while it loads, so each case needs a fresh
  // copy.
  vi.resetModules()
  expect((await import('./language')).language.value).toBe(language)
})
