/*
 * Compares the texts of two files and shows the result as a page. The first operation runs the
 * whole comparison just to refuse early and answers the page's address; the second, asked for at
 * that address, finds both files again, compares them and builds the HTML line by line. Both find
 * their files by the same function, which checks that the user may read them, and both wait for
 * their turn before the work starts.
 */
import { existsSync } from 'node:fs'
import { frameworkHandler } from '../../common/addresses'
import { operation, refuse, required, text, type CallContext } from '../core/operation'
import { markup, page } from '../core/page'
import { storeOf } from '../files'
import { checkReader, type FileRow } from '../files/owners'
import { readInProcess, tooComplex } from '../files/reader-process'
import { checkDocumentReader } from './access'
import type { Line } from './differences'
import { documentPath, findDocument } from './places'

interface Document {
  name: string
  path: string
}

/** Finds a document that is named by its stored name, its download address, or its path on the server. */
function findNamed(source: string, context: CallContext): Document {
  if (!source) return refuse('选择两个文件，然后开始对比')
  const { db, user } = context
  // From a download address only the key counts: "?type=x&key=ab-12" gives ab-12. Any other source
  // is tried whole, as an id or as a stored name.
  const [, id = source] = /[?&]key=([\w-]+)/.exec(source) ?? []
  const file = db.one<FileRow>('select * from files where id = ? or stored_name = ?', id, source)
  if (file) checkReader(db, user, file)
  // What no row of files knows is taken for a path among the documents, which has a check of its
  // own.
  const path = file ? storeOf(context).pathOf(file.stored_name) : inFolder(source, context)
  if (!path || !existsSync(path)) return refuse('文件不存在')
  return { name: file?.name ?? source.split(/[\\/]/).at(-1) ?? '', path }
}

function inFolder(source: string, context: CallContext): string | undefined {
  // Paths may be written with backslashes; they are turned into slashes before the check and the
  // search, so that both see the same path.
  const path = documentPath('', source.replaceAll('\\', '/'))
  // Comes before the search, so a refusal doesn't depend on whether the file exists.
  checkDocumentReader(path, context)
  return findDocument(context, path)
}

/**
 * Counted in characters of the HTML, tags included.
 */
const longestPage = 6_000_000
const script = new URL('./comparer.ts', import.meta.url)

async function compare(
  documents: Document[],
  { user, takeTurn }: CallContext,
  take: (line: Line) => void,
): Promise<void> {
  await takeTurn()
  return readInProcess(
    { script, paths: documents.map(({ path }) => path), person: user.code, seconds: 30 },
    take,
  )
}

const style = `main { max-width: 960px }
  h1 { margin-bottom: 12px }
  ins, del, span { display: block; min-height: 1.6em; padding: 0 8px; white-space: pre-wrap; overflow-wrap: anywhere }
  ins { color: #17803d; text-decoration: none; background: #17803d1a }
  del { color: #cf2f36; background: #cf2f361a }
  .dark ins { color: #6fcf97 } .dark del { color: #ff8f94 }`
/**
 * Lines without a change have no entry here and become a span.
 */
const tags = { added: 'ins', removed: 'del' }

export const compareOperations = [
  operation(
    'sysrun_doccompare',
    { fields: { fromdoc: text, todoc: text }, right: 'user' },
    async ({ fromdoc, todoc }, context) => {
      // What can't be compared is said at once, not on the page.
      await compare([findNamed(fromdoc, context), findNamed(todoc, context)], context, () => undefined)
      return `${frameworkHandler}?type=documentdifferences&${new URLSearchParams({ fromdoc, todoc }).toString()}`
    },
  ),
  operation(
    'documentdifferences',
    { fields: { fromdoc: required, todoc: required }, right: 'user', plain: true, page: true },
    async ({ fromdoc, todoc }, context) => {
      // The address can be opened by itself, so the files are found and the user's right to them
      // is checked again.
      const [before, after] = [findNamed(fromdoc, context), findNamed(todoc, context)]
      let shown = ''
      let note = '<p data-text>两个文件的文字相同</p>'
      await compare([before, after], context, ({ text, change }) => {
        const tag = change ? tags[change] : 'span'
        shown += `<${tag}>${markup(text)}</${tag}>`
        // Checked after every line, so a page that grows too long is refused on the way, not after
        // all of it was built.
        if (shown.length > longestPage) refuse(tooComplex)
        // The note that both texts are the same stands until the first added or removed line
        // clears it.
        if (change) note = ''
      })
      const title = `${before.name} → ${after.name}`
      return page(title, `<h1>${markup(title)}</h1>${note}${shown}`, { style })
    },
  ),
]
