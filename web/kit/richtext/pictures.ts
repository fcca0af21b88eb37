import type Quill from 'quill'
import type { Delta, Range } from 'quill'
import { dataAddress, smallerPicture } from '../picture-files'

/** Pictures that can stand in a text. */
export const pictureTypes = ['image/png', 'image/jpeg', 'image/gif', 'image/webp']

const largeFile = 1024 ** 2

/**
 * Puts pictures into a text, unless the editor shows another one by then. Photos come smaller than cameras take them:
 * few mailboxes would accept several, and no record. Their user goes on meanwhile, in the text or in another field.
 */
export async function insertPictures(
  quill: Quill,
  { index, length }: Range,
  files: readonly File[],
  isShown: () => boolean,
): Promise<void> {
  quill.deleteText(index, length, 'user')
  quill.setSelection(index, 'silent')
  let place = index
  const follow = (change: Delta) => {
    place = change.transformPosition(place, !bringsPicture(change))
    // The editor moves its caret along only while it has the keyboard.
    const { savedRange } = quill.selection
    if (!quill.hasFocus()) savedRange.index = change.transformPosition(savedRange.index)
  }
  quill.on('text-change', follow)
  try {
    const addresses = await Promise.all(
      files.map(async (file) => dataAddress(await smaller(file).catch(() => file))),
    )
    // The editor doesn't know yet what is being composed, and would part it.
    while (quill.composition.isComposing && isShown()) await new Promise((later) => setTimeout(later, 50))
    if (!isShown()) return
    // Where it has left its caret, the editor would take the keyboard back.
    if (!quill.hasFocus() && quill.getSelection()) quill.blur()
    for (const address of addresses) {
      const isAwaited = quill.getSelection()?.index === place
      quill.insertEmbed(place, 'image', address, 'user')
      // Who has waited for it writes on behind it.
      if (isAwaited) quill.setSelection(place, 'silent')
    }
  } finally {
    quill.off('text-change', follow)
  }
}

/** What is written at the place of a picture comes behind it, but another picture has been chosen before. */
const bringsPicture = ({ ops }: Delta) => ops.some(({ insert }) => typeof insert === 'object')

async function smaller(file: File): Promise<File> {
  // Animated ones would stand still.
  if (file.size < largeFile || file.type === 'image/gif') return file
  return smallerPicture(file, { quality: 0.85, longest: 2000, type: 'image/jpeg' })
}
