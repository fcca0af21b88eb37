import { readdirSync, readFileSync } from 'node:fs'
import { join, relative, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Tag } from '../../common/wire/form'
import type { PublicFunction } from '../../common/wire/frame'
import type { CompanyFiles, DocumentTemplate, ImageMenu } from './company'
import { withShortNames, type DataModel } from './model'
import { sourceOf, type SourceFile } from './source'
import { checkModel } from './tables'

const readJson = <Content>(...path: string[]) => JSON.parse(readFileSync(join(...path), 'utf8')) as Content

/** The data models that every company has, because the server itself works with them. */
const ownModels = fileURLToPath(new URL('standard/models', import.meta.url))

/** Reads a company from its folder, and finds what is wrong in its models and lists. */
export function readCompany(folder: string): CompanyFiles {
  const read = <Content>(path: string) => readJson<Content>(folder, path)

  /** Every file of a subfolder, by its name. */
  const readAll = <Content>(subfolder: string) =>
    filesBelow(join(folder, subfolder))
      .filter((file) => file.endsWith('.json'))
      .map((file) => [file.replace(/\.json$/, ''), read<Content>(`${subfolder}/${file}`)] as const)

  const models = new Map(
    [
      ...filesBelow(ownModels).map((file) => readJson<DataModel>(ownModels, file)),
      ...filesBelow(join(folder, 'models'))
        .filter((file) => file.endsWith('/model.json'))
        .map((file) => read<DataModel>(`models/${file}`)),
    ]
      .map((model) => [model.code, withShortNames(checkModel(model))] as const)
      .sort(([one], [other]) => (one < other ? -1 : 1)),
  )
  const readSources = (subfolder: string, defaults: Partial<SourceFile> = {}) =>
    new Map(
      readAll<SourceFile>(subfolder).map(([name, file]) => [
        name,
        sourceOf(name, { ...defaults, ...file }, models),
      ]),
    )

  return {
    folder,
    models,
    lists: readSources('lists', { rights: 'user' }),
    refers: readSources('refers'),
    mobileMenu: read('company/mobile-menu.json'),
    imageMenus: new Map(readAll<ImageMenu>('image-menus')),
    functions: readAll<PublicFunction>('functions').map(([, content]) => content),
    tags: new Map(Object.entries(read<Record<string, Tag[]>>('company/tags.json'))),
    documents: filesBelow(join(folder, 'documents')),
    documentTemplates: new Map(
      Object.entries(read<Record<string, DocumentTemplate>>('documents/templates.json')),
    ),
    connections: read('connections/connections.json'),
    samples: read('samples.json'),
  }
}

const filesBelow = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => relative(folder, join(parentPath, name)).split(sep).join('/'))
