import { posix, relative } from 'node:path'

/**
 * A lint rule: imports run downwards. It follows every import to its file, so that aliases, relative paths, re-exports
 * and `import()` are all held alike.
 *
 * - `floors`: folders, lowest first. One imports from its own floor and those below. A folder may have subfolders on
 *   other floors.
 * - `apart`: folders of one floor don't import each other, so that there is no circle among them either.
 * - `movedUp`: files that count as part of another folder, wherever they lie.
 * - `lazyViews`: the one file that may load what stands above it, with `import()`.
 * - `relativeOnly`: files that may leave their folder by a relative path.
 */
export function importFloors({ floors, apart = false, movedUp, lazyViews, relativeOnly }) {
  const folders = floors
    .flatMap((names, floor) => names.map((name) => ({ name, floor })))
    .sort((one, other) => other.name.length - one.name.length)
  const folderOf = (path) => folders.find(({ name }) => `${path}/`.startsWith(`${name}/`))
  const standingOf = (path) => folderOf(movedUp?.files.test(path) ? movedUp.to : path)

  function faultOf(file, source, isLazy) {
    const target = targetOf(file, source)
    if (!target) return undefined
    const [from, to] = [standingOf(file), standingOf(target)]
    if (!from || !to) return `${from ? target : file} stands on no floor: see the table in eslint.config.js.`
    if (to.floor > from.floor && !(isLazy && file === lazyViews)) {
      const wayOut = lazyViews ? `, or list a lazy view in ${lazyViews}` : ''
      return `${to.name} stands above ${from.name}. Move what both need down${wayOut}.`
    }
    if (apart && to.floor === from.floor && to !== from) {
      return `${to.name} stands beside ${from.name}. Move what both need down, or one of them up.`
    }
    if (source.startsWith('.') && folderOf(file) !== folderOf(target) && !relativeOnly?.test(file)) {
      return 'Across folders, import by "@/", "@shell/" or "@common/".'
    }
    return undefined
  }

  return {
    create(context) {
      const file = relative(context.cwd, context.filename).replaceAll('\\', '/')
      const check = ({ type, source }) => {
        if (typeof source?.value !== 'string') return
        const message = faultOf(file, source.value, type === 'ImportExpression')
        if (message) context.report({ node: source, message })
      }
      return {
        'ImportDeclaration, ImportExpression, ExportNamedDeclaration, ExportAllDeclaration, TSImportType':
          check,
      }
    },
  }
}

/** From the project's root on; nothing for a package. */
function targetOf(file, source) {
  if (source.startsWith('.')) return posix.join(posix.dirname(file), source)
  if (source.startsWith('@/')) return 'web' + source.slice(1)
  return /^@(common|shell)\//.test(source) ? source.slice(1) : undefined
}
