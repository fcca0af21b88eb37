import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { join, relative, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import { Fault } from '../../common/fault'
import { Sentence, type Words } from '../../common/sentence'
import { StartFailure } from '../core/start-failure'
import type { Check } from './checks'
import type { Language } from './company'

/** What every company has, because the server and the clients work with it. */
const standard = fileURLToPath(new URL('standard', import.meta.url))

/** The files of a company: its own and, behind them, those that every company has. Paths go by "/". */
export interface CompanyFolder {
  /** The paths of all files below a subfolder; none where there is no such folder. */
  filesIn(subfolder: string): string[]
  /** Where a file or folder lies: the company's own comes first. */
  find(path: string): string | undefined
  /** Whether the company has written a file that every company has. */
  isReplaced(path: string): boolean
  read<Content>(path: string, check?: Check): Content
  /** A file that may be in both: first the one that every company has. */
  readBoth<Content>(path: string, check?: Check): Content[]
  /** Lets a fault say in which file it is. */
  within<Result>(path: string, work: () => Result): Result
  /** The company's own JSON files that nobody has asked for: their folder or name is a slip. */
  unread(): string[]
}

export function companyFolder(own: string): CompanyFolder {
  if (!existsSync(own)) throw new StartFailure(`There is no folder ${own}`)
  /** Subfolders and files, also those that are not there. */
  const asked = new Set<string>()
  const placesOf = (path: string) => {
    asked.add(path)
    return [own, standard].map((folder) => join(folder, path)).filter(existsSync)
  }
  const find = (path: string) => placesOf(path)[0]
  const placeOf = (path: string) => find(path) ?? join(own, path)
  const isRead = (file: string) => asked.has(file) || asked.has(file.replace(/\/.*/, ''))
  return {
    filesIn(subfolder) {
      const files = placesOf(subfolder).flatMap(filesBelow)
      return [...new Set(files)].sort().map((file) => `${subfolder}/${file}`)
    },
    find,
    isReplaced: (path) => placesOf(path).length > 1,
    read: (path, check) => readJson(placeOf(path), check),
    readBoth: (path, check) =>
      placesOf(path)
        .reverse()
        .map((file) => readJson(file, check)),
    within: (path, work) => inFile(placeOf(path), work),
    unread: () =>
      readdirSync(own)
        .filter((name) => !/^\.|^node_modules$/.test(name) && !existsSync(join(own, name, 'platform.db')))
        .flatMap((name) =>
          statSync(join(own, name)).isFile()
            ? [name]
            : filesBelow(join(own, name)).map((file) => `${name}/${file}`),
        )
        .filter((file) => file.endsWith('.json') && !isRead(file)),
  }
}

/** Their paths in the folder, by "/". */
const filesBelow = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => relative(folder, join(parentPath, name)).split(sep).join('/'))

function readJson<Content>(file: string, check?: Check): Content {
  return inFile(file, () => {
    const text = readFileSync(file, 'utf8').replace(/^\uFEFF/, '')
    const content = parse(text)
    check?.(content)
    return content as Content
  })
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch (error) {
    const { message } = error as Error
    const place = Number(/position (\d+)/.exec(message)?.[1] ?? text.length)
    const line = text.slice(0, place).split('\n').length
    throw new Error(`line ${line} is no valid JSON (${message})`, { cause: error })
  }
}

function inFile<Result>(file: string, work: () => Result): Result {
  try {
    return work()
  } catch (error) {
    if (error instanceof StartFailure) throw error
    const reason = error instanceof Fault ? inEnglish(error.reason) : (error as Error).message
    throw new StartFailure(`${file}: ${reason}`, { cause: error })
  }
}

/** All that the start says is in English. */
function inEnglish(words: Words): string {
  const file = join(standard, 'company/translations.json')
  const languages = JSON.parse(readFileSync(file, 'utf8')) as Language[]
  const { texts = {} } = languages.find(({ name }) => name === 'English') ?? {}
  const translate = (text: string) => texts[text] ?? text
  return words instanceof Sentence ? words.in(translate) : translate(words)
}
