/** A sheet of A4 and the margin around it, in millimetres. */
const sides = { portrait: 210, landscape: 297 }
const margin = 12

export type PaperLayout = keyof typeof sides

/** In pixels. */
export const roomOn = (layout: PaperLayout): number => Math.floor(((sides[layout] - 2 * margin) * 96) / 25.4)

/** Sets up the sheets on which a browser prints. */
export const paperStyle = (layout: PaperLayout): string => `@page { size: A4 ${layout}; margin: ${margin}mm }`
