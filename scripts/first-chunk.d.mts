export const limit: number
export function firstChunk(folder: string): { file: string; size: number }[]
