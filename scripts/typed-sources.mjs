import { existsSync, readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import ts from 'typescript'

const script = /<script[^>]*>([^]*?)<\/script>/

/** TypeScript looks for the script of `A.vue` in "A.vue.ts". */
const typedName = (file) => (file.endsWith('.vue') ? `${file}.ts` : file)
const componentOf = (file) => (file.endsWith('.vue.ts') ? file.slice(0, -3) : undefined)

/**
 * The sources in some folders with their types, scripts of components included. They share one program: most files
 * belong to several projects of `npm run types`, and types take too long to find them twice.
 */
export function typedSources(folders, exclude = []) {
  const root = resolve(import.meta.dirname, '..')
  const { options, fileNames } = ts.parseJsonConfigFileContent(
    { extends: './e2e/tsconfig.json', include: folders, exclude: ['**/dist', ...exclude] },
    ts.sys,
    root,
    undefined,
    undefined,
    undefined,
    [{ extension: '.vue', isMixedContent: true, scriptKind: ts.ScriptKind.Deferred }],
  )
  const host = ts.createCompilerHost(options)
  const { fileExists, readFile, getSourceFile } = host
  const given = new Map()
  const parsed = new Map()

  host.jsDocParsingMode = ts.JSDocParsingMode.ParseNone
  host.fileExists = (file) => {
    const component = componentOf(file)
    return component ? existsSync(component) : fileExists(file)
  }
  host.readFile = (file) => {
    const component = componentOf(file)
    if (given.has(file)) return given.get(file)
    return component ? (script.exec(readFileSync(component, 'utf8'))?.[1] ?? '') : readFile(file)
  }
  host.getSourceFile = (file, ...how) => {
    if (!parsed.has(file)) parsed.set(file, getSourceFile(file, ...how))
    return parsed.get(file)
  }

  const program = ts.createProgram(fileNames.map(typedName), options, host)

  return {
    program,
    /** A program in which the file has this text: the linter mends files, and it rewrites generic components. */
    programWith(file, text) {
      const name = typedName(file)
      if (program.getSourceFile(name)?.text === text) return program
      given.set(name, text)
      parsed.delete(name)
      return ts.createProgram([name, `${root}/web/env.d.ts`], options, host)
    },
  }
}

/** The parser of the linter, for rules that ask for types. */
export function typedParser(parser, folders) {
  let sources
  return {
    ...parser,
    parseForESLint(text, { project, ...options }) {
      // Each expression in a component's template is parsed by itself, and without a project.
      if (!project) return parser.parseForESLint(text, options)
      sources ??= typedSources(folders)
      const filePath = typedName(options.filePath)
      return parser.parseForESLint(text, {
        ...options,
        filePath,
        programs: [sources.programWith(filePath, text)],
      })
    },
  }
}
