import { readFileSync } from 'node:fs'

/** Reads one of the demo company's plain files, by its path below this folder. */
export function readDemoFile<Content>(path: string): Content {
  return JSON.parse(readFileSync(new URL(path, import.meta.url), 'utf8')) as Content
}
