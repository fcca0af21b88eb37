import { mkdirSync, readdirSync, renameSync, statSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { dirname, join, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import { refuse } from '../core/operation'
import type { ServerSettings } from '../core/settings'

const samples = fileURLToPath(new URL('../demo/documents', import.meta.url))
const longestPath = 1000

/** The path of a document below the folder for documents, which clients call "doc". Nothing else is ever reached. */
export function documentPath(folder: string, name: string): string {
  if (folder.length + name.length > longestPath) refuse('文档路径无效')
  const parts = `${folder}/${name}`.split('/').filter(Boolean)
  const isPlain = (part: string) => !/^\.|[\\:\u0000-\u001f\u007f]/.test(part)
  if (!name || parts.length < 2 || parts[0] !== 'doc' || !parts.every(isPlain)) return refuse('文档路径无效')
  return parts.join('/')
}

const ownPlace = ({ dataFolder }: ServerSettings, path: string) => join(dataFolder, 'documents', path)

/** Where a document lies: people's own ones come before the samples. */
export function findDocument(settings: ServerSettings, path: string): string | undefined {
  return [ownPlace(settings, path), join(samples, path)].find(isFile)
}

function isFile(path: string): boolean {
  try {
    return statSync(path).isFile()
  } catch {
    return false
  }
}

/** The paths of the documents that come with the company. */
export const sampleDocuments = readdirSync(samples, { recursive: true, encoding: 'utf8' })
  .filter((path) => isFile(join(samples, path)))
  .map((path) => path.split(sep).join('/'))

/** A folder has the file's name, a file has a folder's, or a name is too long. */
const pathFaults = ['EISDIR', 'ENOTDIR', 'EEXIST', 'ENAMETOOLONG']

/** Makes a received file the document at a path. Nothing can happen between the check and the move. */
export async function placeDocument(
  settings: ServerSettings,
  received: string,
  path: string,
  check?: () => void,
): Promise<void> {
  const target = ownPlace(settings, path)
  try {
    check?.()
    mkdirSync(dirname(target), { recursive: true })
    renameSync(received, target)
  } catch (error) {
    await rm(received, { force: true })
    if (pathFaults.includes((error as NodeJS.ErrnoException).code ?? '')) refuse('文档路径无效')
    throw error
  }
}
