/** A field that a script writes, as far as its text tells. */
interface Assignment {
  /** What the script calls the record or row, if it says so: "data", "row". */
  owner: string | undefined
  field: string
}

export interface ScriptReading {
  assignments: Assignment[]
  /** All names that stand in it. */
  names: ReadonlySet<string>
}

/** What a script does with the shared functions that it calls, by name. Nothing of it is run. */
export function readScript(script: unknown, functions?: ReadonlyMap<string, string>): ScriptReading {
  const texts = new Set(typeof script === 'string' ? [script] : [])
  // What a called function calls is visited too.
  for (const text of texts) {
    for (const [, name = ''] of text.matchAll(/(?<![\w$])([\w$]+)\s*(?:\?\.)?\(/g))
      texts.add(functions?.get(name) ?? '')
  }
  const code = [...texts].map(readable).join('\n')
  const assignments = ways.flatMap((way) =>
    Array.from(code.matchAll(way), ({ groups: { owner, field = '' } = {} }) => ({ owner, field })),
  )
  return { assignments, names: new Set([...texts].join('\n').match(/[\w$]+/g)) }
}

const closings: Record<string, RegExp> = {
  '//': /(?=\n)|$/g,
  '/*': /\*\//g,
  '`': /`/g,
  "'": /(?<!\\)(?:\\\\)*'|\n/g,
  '"': /(?<!\\)(?:\\\\)*"|\n/g,
}

/** Without comments, and without texts that are no names. */
function readable(script: string): string {
  const opening = /\/\/|\/\*|[`'"]/g
  let code = ''
  let end = 0
  /** Up to where each of them is not closed: nothing is looked for twice. */
  const open = new Map<string, number>()
  for (let found = opening.exec(script); found; found = opening.exec(script)) {
    const [mark] = found
    const start = opening.lastIndex
    const closing = closings[mark]
    if (!closing || start <= (open.get(mark) ?? 0)) continue
    closing.lastIndex = start
    const closed = closing.exec(script)
    if (!closed || closed[0] === '\n') {
      open.set(mark, closed?.index ?? script.length)
      continue
    }
    const content = script.slice(start, closing.lastIndex - 1)
    code += script.slice(end, found.index)
    code += /^['"]/.test(mark) && /^\w{1,60}$/.test(content) ? `'${content}'` : ' '
    end = opening.lastIndex = closing.lastIndex
  }
  return code + script.slice(end)
}

/** The ways in which scripts write fields. */
const ways = [
  // row.iamount = …, this.data['itotal'] += …
  /(?:(?<![\w$])(?<owner>[\w$]+)|[\])])\s*(?:\??\.\s*|\[\s*')(?<field>[\w$]+)(?:'\s*\])?\s*(?:[-+*/%&|?]{0,2}=(?![=>])|\+\+|--)/g,
  // this.$set(row, 'iamount', …)
  /\bset\(\s*(?:[\w$]+\??\.)*(?<owner>[\w$]+)\s*,\s*'(?<field>\w+)'/g,
  // Object.assign(data, { itotal: …, cmemo }), { ...row, iamount: … }
  /(?<!\w)(?=\w)(?<=(?:Object\.assign\(|\{\s*\.\.\.)[^;]{0,500}[{,]\s*'?)(?<field>\w+)'?\s*(?=[:,}])/g,
]
