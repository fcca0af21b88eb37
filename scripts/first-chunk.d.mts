/**
 * Types for TypeScript callers; both numbers are kilobytes of 1000 bytes, after gzip.
 */
export const limit: number
export function firstChunk(folder: string, entry: string): { file: string; size: number }[]
