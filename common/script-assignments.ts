/** A value that a script writes into a record, as far as its text tells. */
export interface Assignment {
  /** In the head; else in some line. */
  isHead: boolean
  field: string
  /** The changed fields for which the script gets there, if it says so: "if (field === 'iprice')". */
  when?: string[] | undefined
}

/** What a script writes, and the names that stand in it. Nothing of it is run. */
export function assignmentsIn(script: unknown): { assignments: Assignment[]; words: ReadonlySet<string> } {
  const code = typeof script === 'string' ? readable(script) : ''
  const assignments: Assignment[] = []
  const blocks: Assignment['when'][] = []
  let last = 0
  for (const step of code.matchAll(steps)) {
    const [text, brace, owner = '', name, quoted] = step
    const when = brace === '}' ? undefined : (condition(code.slice(last, step.index)) ?? blocks.at(-1))
    if (brace === '{') blocks.push(when)
    else if (brace) blocks.pop()
    else assignments.push({ isHead: /^(form)?data$/.test(owner), field: name ?? quoted ?? '', when })
    last = step.index + text.length
  }
  return { assignments, words: new Set(assignments.length ? code.match(/[\w$]+/g) : []) }
}

/** Without comments, and without texts that are no names. */
const readable = (script: string): string =>
  script.replace(
    /\/\/.*|\/\*[^]*?\*\/|`[^`]*`|(['"])((?:\\.|(?!\1)[^\\\n])*)\1/g,
    (_text, quote?: string, content = '') => (quote && /^\w{1,60}$/.test(content) ? `'${content}'` : ' '),
  )

/** Braces, and what is written: `row.iamount =`, `this.data['itotal'] +=`. */
const steps =
  /([{}])|(?<![\w$])([\w$]+|[\])])(?:\s*\??\.\s*([\w$]+)|\['(\w+)'\])\s*(?:[-+*/%&|?]{0,2}=(?![=>])|\+\+|--)/g

const comparison = String.raw`\s*(?:field\s*===?\s*'\w+'|\[[\w\s',]*\]\.includes\(field\))\s*`
const comparisons = new RegExp(`^${comparison}(?:\\|\\|${comparison})*$`)

/** The fields that the `if` right before a statement or block lets pass; nothing when it isn't about fields alone. */
function condition(before: string): string[] | undefined {
  const [, test = ''] = /\bif\s*\(((?:(?!\bif\b)[^])*)\)\s*[\w$.]*$/.exec(before.slice(-300)) ?? []
  const parts = test.includes('||') ? [test] : test.split('&&')
  const named = parts.find((part) => comparisons.test(part))
  return named === undefined ? undefined : Array.from(named.matchAll(/'(\w+)'/g), ([, name = '']) => name)
}
