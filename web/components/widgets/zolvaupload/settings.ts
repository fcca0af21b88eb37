import { isOn, type ControlDescriptor } from '@common/design'
import { inPixels } from '@/kit/design-values'

/** How the files are shown: tiles, blocks with their details, or names alone. */
export type UploadLook = 'tiles' | 'blocks' | 'names'

/** What a design says about an upload control. */
export interface UploadSettings {
  /** Many files of a class; else one file that a field of the record knows. */
  isClass: boolean
  classCode: string
  className: string
  look: UploadLook
  /** The storage folder on the server. */
  atttype: string
  route: string
  /** Kinds and extensions, joined by ",". */
  accept: string
  /** In MiB; 0 without a limit. */
  maxsize: number
  /** The field holds the picture itself, up to so many "k". */
  isPictureText: boolean
  imgsize: number
  notempty: boolean
  sortfield: 'ddate' | 'name'
  isDescending: boolean
  /** Of pictures that are too large to be sent as they are; 0 sends them so. */
  quality: number
  ocrtype: string
  cardtype: string
  invoicetype: string
  /** Phones take a photo and offer no stored ones. */
  capture: boolean
  /** Phones use the browser's chooser whatever program they are in. */
  h5upload: boolean
  width: number
  height: number
  disabled: boolean
}

const looks: Record<string, UploadLook> = { text: 'blocks', default: 'names' }
const qualities: Record<string, number> = { 1: 0.8, 3: 0.4 }

export function readSettings({ options = {} }: ControlDescriptor): UploadSettings {
  const text = (name: string) => String(options[name] ?? '').trim()
  const isClass = isOn(options.multiple)
  return {
    isClass,
    classCode: text('classcode'),
    className: text('classname'),
    look: looks[text('listtype')] ?? 'tiles',
    atttype: text('atttype'),
    route: text('route'),
    accept: text('accept'),
    maxsize: Number(options.maxsize) || 0,
    isPictureText: !isClass && isOn(options.base64),
    imgsize: Number(options.imgsize) || 200,
    notempty: isOn(options.notempty),
    sortfield: text('sortfield') === 'name' ? 'name' : 'ddate',
    isDescending: ['desc', '降序'].includes(text('sorttype')),
    quality: isOn(options.autocompress) ? (qualities[text('autocompresslevel')] ?? 0.6) : 0,
    ocrtype: text('ocrtype'),
    cardtype: text('cardtype'),
    invoicetype: text('invoicetype'),
    capture: isOn(options.capture),
    h5upload: isOn(options.h5upload),
    width: inPixels(options.width) || 100,
    height: inPixels(options.height) || 100,
    disabled: isOn(options.disabled),
  }
}
