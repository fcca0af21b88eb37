import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

/** Writes the files of a company into a folder of its own. */
export function writeCompany(files: Readonly<Record<string, unknown>>): string {
  const folder = mkdtempSync(join(tmpdir(), 'company-'))
  for (const [name, content] of Object.entries(files)) {
    const path = join(folder, name)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, JSON.stringify(content))
  }
  return folder
}

const button = ([text, btnfun, clickevent = '']: readonly string[]) => ({
  type: 'button',
  key: text,
  name: `button_${btnfun}`,
  text,
  btnfun,
  clickevent,
  visible: true,
})

/** Buttons by their words, what they do, and their script. New records begin with so many lines. */
export const toolbar = (newrowcount: number, ...buttons: readonly (readonly string[])[]) => ({
  type: 'btngroup',
  key: 'toolbar',
  visible: true,
  cols: buttons.map((one) => ({ ...button(one), newrowcount })),
})
