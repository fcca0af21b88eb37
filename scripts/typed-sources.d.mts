/*
 * Gives TypeScript callers the type of `typedSources`, whose result shows them `program` alone.
 */
import type { Program } from 'typescript'

export function typedSources(folders: string[], exclude?: string[]): { program: Program }
