/*
 * Offers fixed lists of words in the code editor. offerWords looks up the list of a language and
 * registers one source for it, which then answers each request from that list. A set shared by the
 * whole module remembers which languages have their source.
 */
import type { languages } from 'monaco-editor/editor/editor.api'

/** The words that are offered while somebody writes. */
export const words: Readonly<Record<string, readonly string[]>> = {
  sql: [
    'SELECT',
    'FROM',
    'WHERE',
    'AND',
    'OR',
    'LIMIT',
    'ORDER BY',
    'GROUP BY',
    'LEN()',
    'DISTINCT ',
    'COUNT()',
    'SUM()',
    'DUAL',
    'LEFT',
    'ON',
    'if(){}',
    'for(){}',
    'size',
    'get()',
    'substring',
    'return',
  ],
  csharp: [
    'DataSet',
    'DataTable',
    'for',
    'if(){}',
    'System.Data',
    'public',
    'private',
    'protect',
    'async',
    'await',
    'while',
    'string',
    'int',
    'double',
    'float',
    'DateTime',
    'toString()',
    'Convert.toDate()',
    'Convert.ToDateTime()',
    'Convert.ToInt32()',
    'Convert.ToChar()',
    'Convert.ToDouble()',
    'DataRow',
    'class',
    'enum',
    'void',
    'Task',
    'return',
    'var',
    'Zolva.Common',
    'Zolva',
    'List<>()',
    'new',
    'Newtonsoft.Json.JsonConvert',
    'ToLower()',
    'ToUpper',
    'Substring',
    'Remove',
    'Zolva.DBFactory.ZolvaDBCommand',
  ],
}

type Source = Required<Pick<languages.CompletionItemProvider, 'provideCompletionItems' | 'triggerCharacters'>>

export function completionSource(list: readonly string[], kind: languages.CompletionItemKind): Source {
  return {
    triggerCharacters: ['$'],
    // The column counts from 1 and the text from 0, so column - 2 is the sign left of the cursor.
    // In column 1 that is -1, which finds nothing and lets the words through.
    provideCompletionItems(model, { lineNumber, column }) {
      // "$" begins a placeholder, which is no word of the language.
      if (model.getLineContent(lineNumber)[column - 2] === '$') return { suggestions: [] }
      // The range covers the word around the cursor, so a chosen word replaces what was typed:
      // "se" at the start of a line spans columns 1 to 3.
      const { startColumn, endColumn } = model.getWordUntilPosition({ lineNumber, column })
      const range = { startLineNumber: lineNumber, endLineNumber: lineNumber, startColumn, endColumn }
      return { suggestions: list.map((word) => ({ label: word, insertText: word, kind, range })) }
    },
  }
}

/**
 * Entries stay after an editor is gone, as its source does.
 */
const served = new Set<string>()

/** Sources are the page's, not an editor's: a second one would offer every word twice. */
export function offerWords(
  language: string,
  { registerCompletionItemProvider, CompletionItemKind }: typeof languages,
) {
  // A language without a list gets no source and isn't remembered.
  const list = words[language]
  if (!list || served.has(language)) return
  served.add(language)
  registerCompletionItemProvider(language, completionSource(list, CompletionItemKind.Function))
}
