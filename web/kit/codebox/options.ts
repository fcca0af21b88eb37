import type { editor } from 'monaco-editor/editor/editor.api'

export type CodeOptions = editor.IStandaloneEditorConstructionOptions

/** How designers edit scripts, style sheets and SQL. */
export function codeOptions(language?: string): CodeOptions {
  return {
    value: '',
    language: language || 'javascript',
    readOnly: false,
    theme: 'vs-dark',
    acceptSuggestionOnCommitCharacter: true,
    acceptSuggestionOnEnter: 'on',
    accessibilityPageSize: 10,
    accessibilitySupport: 'off',
    autoClosingBrackets: 'always',
    autoClosingDelete: 'always',
    autoClosingOvertype: 'always',
    autoClosingQuotes: 'always',
    autoIndent: 'none',
    autoSurround: 'never',
    automaticLayout: true,
    codeLens: false,
    codeLensFontFamily: '',
    codeLensFontSize: 14,
    colorDecorators: false,
    columnSelection: false,
    comments: { ignoreEmptyLines: true, insertSpace: true },
    contextmenu: true,
    copyWithSyntaxHighlighting: true,
    cursorBlinking: 'solid',
    cursorSmoothCaretAnimation: 'on',
    cursorStyle: 'underline-thin',
    cursorSurroundingLines: 0,
    cursorSurroundingLinesStyle: 'all',
    cursorWidth: 2,
    folding: true,
    foldingStrategy: 'indentation',
    links: true,
    minimap: { enabled: true },
    overviewRulerBorder: false,
    renderLineHighlight: 'gutter',
    roundedSelection: false,
    scrollBeyondLastLine: false,
    wordWrap: 'on',
  }
}

/** The same for markup. */
export function codeOptions1(): CodeOptions {
  return codeOptions('html')
}
