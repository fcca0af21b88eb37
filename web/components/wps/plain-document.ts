/** A paragraph, or a table of texts. */
export type Block = Paragraph | { kind: 'table'; rows: string[][] }

export interface Paragraph {
  kind: 'title' | 'text'
  parts: Part[]
  /** An addition or a deletion that nobody has accepted yet. */
  revision?: 'added' | 'deleted'
}

/** Plain text, or a content control with its tag. */
export interface Part {
  text: string
  tag?: string
}

const revisions = { '+': 'added', '-': 'deleted' } as const

/**
 * Reads a document that is written as plain text: "#" begins a title, "|" parts the cells of a table's row, "[tag]" is a
 * content control, and lines that begin with "+ " or "- " are revisions.
 */
export function readDocument(text: string): Block[] {
  const blocks: Block[] = []
  for (const line of text.split(/\r?\n/)) {
    if (!line.trim()) continue
    const last = blocks.at(-1)
    if (!line.startsWith('|')) blocks.push(paragraphOf(line))
    else if (last?.kind === 'table') last.rows.push(cellsOf(line))
    else blocks.push({ kind: 'table', rows: [cellsOf(line)] })
  }
  return blocks
}

const cellsOf = (line: string) =>
  line
    .replace(/^\||\|\s*$/g, '')
    .split('|')
    .map((cell) => cell.trim())

function paragraphOf(line: string): Paragraph {
  const [, sign, content = ''] = /^(?:([#+-]) )?(.*)$/.exec(line) ?? []
  const parts = content
    .split(/(\[\w+\])/)
    .filter(Boolean)
    .map((text) => (/^\[\w+\]$/.test(text) ? { text, tag: text.slice(1, -1) } : { text }))
  const revision = sign === '+' || sign === '-' ? revisions[sign] : undefined
  return { kind: sign === '#' ? 'title' : 'text', parts, revision }
}

/** Settles all revisions: the paragraphs of one sort stay, those of the other go. */
export function settleRevisions(blocks: readonly Block[], kept: Paragraph['revision']): Block[] {
  return blocks.flatMap((block) => {
    if (block.kind === 'table' || !block.revision) return [block]
    return block.revision === kept ? [{ ...block, revision: undefined }] : []
  })
}
