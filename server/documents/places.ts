import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { refuse } from '../core/operation'
import type { ServerSettings } from '../settings'

const samples = fileURLToPath(new URL('../demo/documents', import.meta.url))

/** The path of a document below the folder for documents, which clients call "doc". Nothing else is ever reached. */
export function documentPath(folder: string, name: string): string {
  const parts = `${folder}/${name}`.split('/').filter(Boolean)
  const isPlain = (part: string) => !/^\.|[\\:\u0000-\u001f\u007f]/.test(part)
  if (!name || parts.length < 2 || parts[0] !== 'doc' || !parts.every(isPlain)) return refuse('文档路径无效')
  return parts.join('/')
}

export const ownPlace = ({ dataFolder }: ServerSettings, path: string) => join(dataFolder, 'documents', path)

/** Where a document lies: people's own ones come before the samples. */
export function findDocument(settings: ServerSettings, path: string): string | undefined {
  return [ownPlace(settings, path), join(samples, path)].find(existsSync)
}
