import type { editor } from 'monaco-editor/editor/editor.api'

export type CodeOptions = editor.IStandaloneEditorConstructionOptions

/** What is typed is what stands there: signs that come by themselves end up twice beside those that are typed. */
export const plainTyping: CodeOptions = {
  autoClosingBrackets: 'never',
  autoClosingQuotes: 'never',
  autoSurround: 'never',
  acceptSuggestionOnCommitCharacter: false,
}

/** How designers edit scripts, style sheets and SQL. */
export function codeOptions(language?: string): CodeOptions {
  return {
    value: '',
    language: language || 'javascript',
    readOnly: false,
    theme: 'vs-dark',
    ...plainTyping,
    acceptSuggestionOnEnter: 'on',
    accessibilityPageSize: 10,
    accessibilitySupport: 'off',
    autoIndent: 'none',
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
