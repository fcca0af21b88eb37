import type { Way } from '@common/flow/way'
import type { LinkLook } from '../kit/canvas'

interface Colours {
  passed: string
  coming: string
  other: string
}

/** Colours links by whether the way leads over them. */
export function linkLookOn(way: Way, colours: Colours, link: { id: string }): LinkLook {
  const state = way.links.get(link.id)
  return { colour: colours[state ?? 'other'], hover: '#FF00FF', marked: state !== undefined }
}

export const designColours: Colours = { passed: 'orange', coming: 'orange', other: '#747c86' }
/** While a tried record's way is shown, the rest steps back. */
export const trialColours: Colours = { ...designColours, other: 'transparent' }
export const progressColours: Colours = { passed: 'green', coming: '#8cc28c', other: '#ccc' }
