import { Parchment } from 'quill'
import type Toolbar from 'quill/modules/toolbar'

/** Clears formats only: Quill's own way takes pictures and tables along. */
export function clearFormats({ quill }: Toolbar): void {
  const { index, length } = quill.getSelection(true)
  const { ops } = quill.getContents(index, length)
  const lines = quill.getLines(index, length)
  const formats: unknown[] = length
    ? [...ops.map(({ attributes }) => attributes), ...lines.map((line) => line.formats())]
    : [quill.getFormat()]
  const scope = length ? Parchment.Scope.ANY : Parchment.Scope.INLINE
  for (const name of new Set(formats.flatMap((given) => Object.keys(given ?? {}))))
    // What the registry doesn't know belongs to a picture, such as its size.
    if (quill.scroll.query(name, scope)) quill.format(name, false, 'user')
}
