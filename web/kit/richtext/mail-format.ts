// The editor's formats for mails. Large: take it with `import()` only.
import Quill, { Parchment } from 'quill'
import type ImageBlot from 'quill/formats/image.js'
import { quotedMarkup } from '../markup'
import { writeOutTableStyles } from '../table-styles'
import type { TextFormat } from './editor'
import { choiceTexts } from './mail-settings'
import { addressOf, farPicture, indentIn, isFar, keepFar, toMail } from './mail-markup'
import { MailText, MailTable, withSpareLines } from './mail-tables'
import { familiarMarkup, keptBlocks } from './read-mail'

const { Registry, Scope, StyleAttributor } = Parchment
const Delta = Quill.import('delta')

/** Any size and font stays, since quoted mails bring their own. */
class FontStyle extends StyleAttributor {
  /**
   * Browsers may write a name with blanks in quotes. Without them `"Heiti SC"` reads as `Heiti
   * SC`, so the value can equal a key of `choiceTexts.font`.
   */
  override value(element: HTMLElement): string {
    return (super.value(element) as string).replace(/["']/g, '')
  }
}

const Image = Quill.import('formats/image') as typeof ImageBlot

/** With its size and place as styles, however the mail that it comes from has them. */
class MailImage extends Image {
  static override create(address: string): Element {
    // The placeholder goes in first, because a far address set as `src` even for a moment could
    // start loading. `keepFar` then notes the real address on the element, where `value` finds it
    // again.
    const element = super.create(isFar(address) ? farPicture : address)
    if (isFar(address)) keepFar(element, address)
    return element
  }

  static override value(element: Element): string {
    return addressOf(element)
  }

  static override formats(element: HTMLElement): Record<string, string> {
    const { style } = element
    const size = (side: 'width' | 'height') => {
      const given = element.getAttribute(side) ?? ''
      // A style wins over the attribute. A bare number gets its unit, so `width="120"` becomes
      // `120px`, while `50%` stays as it is.
      return style[side] || (/^\d+$/.test(given) ? `${given}px` : given)
    }
    const formats = {
      width: size('width'),
      height: size('height'),
      // The name that the tools of pictures know it by.
      resizeAlign: style.float || (style.display === 'block' ? 'center' : ''),
      alt: element.getAttribute('alt') ?? '',
      title: element.getAttribute('title') ?? '',
    }
    // Empty values are left out, so that a picture without a size or texts carries no formats for
    // them.
    return Object.fromEntries(Object.entries(formats).filter(([, value]) => value))
  }

  override format(name: string, value: string | null): void {
    const { style } = this.domNode as HTMLElement
    if (name === 'width' || name === 'height') style[name] = value ?? ''
    else if (name === 'resizeAlign') {
      // Centre is no value of `float`: it is written as a block with automatic margins, which
      // `formats` reads back as `center`. Each branch also clears the other's styles, so going
      // from `center` to `left` leaves no block behind.
      style.float = value === 'center' ? '' : (value ?? '')
      style.display = value === 'center' ? 'block' : ''
      style.margin = value === 'center' ? 'auto' : ''
    } else if (name === 'alt' || name === 'title') {
      if (value) this.domNode.setAttribute(name, value)
      else this.domNode.removeAttribute(name)
    } else super.format(name, value ?? '')
  }
}

/**
 * These take the place of Quill's own definitions at the same paths, which `createRegistry` skips.
 */
const own: Record<string, Definition> = {
  'formats/size': new StyleAttributor('size', 'font-size', { scope: Scope.INLINE }),
  'formats/font': new FontStyle('font', 'font-family', { scope: Scope.INLINE }),
  'formats/align': Quill.import('attributors/style/align') as Definition,
  'formats/direction': Quill.import('attributors/style/direction') as Definition,
  'formats/image': MailImage,
  'formats/mail-table': MailTable,
}

function createRegistry() {
  const registry = new Registry()
  // Abstract blots must stay out, since registering one throws. Attributors have no `blotName`,
  // hence the check with `in`. The scroll is left out because `MailText` stands in for it.
  const common = Object.entries(Quill.imports as Record<string, Definition>).filter(
    ([path, blot]) =>
      /^(?:blots|formats)\/(?!table|video|formula)/.test(path) &&
      !(path in own) &&
      path !== 'blots/scroll' &&
      !('blotName' in blot && blot.blotName === 'abstract'),
  )
  // The first of several that are written as DIV takes those of other programs, too: the text itself.
  registry.register(MailText, ...common.map(([, blot]) => blot), ...Object.values(own))
  return registry
}

type Definition = Parchment.RegistryDefinition
type Content = InstanceType<typeof Delta>

/**
 * What the clipboard has made of the block's contents is dropped: the whole block becomes one
 * embed with its markup.
 */
function readKept(block: Element): Content {
  return new Delta().insert({ 'mail-table': block.outerHTML })
}

/**
 * A left margin of `6em` gives an indent of 2, laid over the whole line including its end. Without
 * a step to set, the content passes unchanged.
 */
function readIndent(line: HTMLElement, content: Content): Content {
  const indent = indentIn(line)
  return indent ? content.compose(new Delta().retain(content.length(), { indent })) : content
}

export const mailFormat: TextFormat = {
  registry: createRegistry,
  modules: {
    clipboard: {
      matchers: [
        [keptBlocks, readKept],
        ['p, h1, h2, h3, h4, h5, h6, blockquote', readIndent],
      ],
    },
  },
  choices: choiceTexts,
  adapt: writeOutTableStyles,
  // The empty paragraph is added after `familiarMarkup`, which could otherwise put a blank line
  // between it and the mail's last paragraph. `withSpareLines` comes last, as it needs the
  // finished operations to see which blank lines stand alone beside tables.
  read: (markup, { clipboard }) =>
    // Of the last line the clipboard would leave out the end.
    withSpareLines(clipboard.convert({ html: familiarMarkup(quotedMarkup(markup)) + '<p></p>' })),
  write: toMail,
}
