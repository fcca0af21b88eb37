import type { GridColumn } from './design'
import { fieldOf } from './fields/field'

const families = new Map([
  ['image/*', ['.png', '.jpg', '.jpeg', '.bmp', '.gif', '.webp']],
  ['video/*', ['.mov', '.mp4', '.mkv', '.m2v']],
])

/** The extensions that a column of files takes, as a browser's chooser reads them. Designs leave out dots as they like. */
export function allowedTypes(column: GridColumn): string[] {
  const { fileextend } = fieldOf(column).settings
  const entries = typeof fileextend === 'string' ? fileextend.toLowerCase().match(/[^,\s]+/g) : []
  return (entries ?? []).flatMap((entry) => families.get(entry) ?? `.${entry.replace(/^\*?\./, '')}`)
}

/** Where no type is named, all are allowed. */
export const isOfType = (name: string, types: string[]): boolean =>
  !types.length || types.some((type) => name.toLowerCase().endsWith(type))
