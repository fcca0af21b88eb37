/*
 * Turns a company's folder of JSON files into one `CompanyFiles` object. The order of reading
 * matters: models come first because lists and refers are built upon them, and references are
 * checked once both models and refers are there. Tables come last, since their check needs the
 * index names that lists and refers add. Staff and menus have readers of their own, which take the
 * same folder.
 */
import type { Tag } from '../../common/wire/form'
import type { PublicFunction } from '../../common/wire/frame'
import type {
  CompanyFiles,
  Connection,
  DocumentTemplate,
  ImageMenu,
  Language,
  MenuEntry,
  MobileEntry,
  Samples,
  Staff,
} from './company'
import type { Check } from './checks'
import { companyFolder, type CompanyFolder } from './folder'
import { withShortNames, type DataModel } from './model'
import * as shapes from './shapes'
import { mergeMenus, mergeTiles } from './menu'
import { sourceOf, type SourceFile } from './source'
import { checkCodes, checkStaff } from './staff'
import {
  checkBodies,
  checkModel,
  checkReferences,
  checkTables,
  indexNames,
  sortingIndexes,
  tableSql,
} from './tables'

/** The pages of the server itself work with what it has in these. */
const neverReplaced = new Set(['models', 'lists', 'refers'])

/** Reads a company from its folder, and finds what is wrong in the files that it writes itself. */
export function readCompany(path: string): CompanyFiles {
  const folder = companyFolder(path)
  // The check runs only on a file that exists; `otherwise` is handed back as it is.
  const readOr = <Content>(file: string, otherwise: Content, check?: Check) =>
    folder.find(file) ? folder.read<Content>(file, check) : otherwise

  /** Makes something of every file of a subfolder, by its name. */
  function readAll<Content, Made = Content>(
    subfolder: string,
    check?: Check,
    make: (content: Content, name: string) => Made = (content) => content as unknown as Made,
  ): [string, Made][] {
    return folder
      .filesIn(subfolder)
      .filter((file) => file.endsWith('.json'))
      .map((file) => {
        // With the subfolder "refers", "refers/customer.json" loses 7 characters in front and 5
        // behind, which leaves "customer".
        const name = file.slice(subfolder.length + 1, -'.json'.length)
        return [
          name,
          folder.within(file, () => {
            // Subfolders that are not in `neverReplaced`, such as "functions", may hold replaced
            // files, and these are read like the others.
            if (neverReplaced.has(subfolder) && folder.isReplaced(file))
              throw new Error('the server has one of this name itself: choose another name')
            return make(folder.read<Content>(file, check), name)
          }),
        ]
      })
  }

  // The code is the file's name. It is set after the spread, so a "code" within the file cannot
  // override it.
  const models = new Map(
    readAll('models', shapes.modelFile, (model: Omit<DataModel, 'code'>, code) =>
      withShortNames(checkModel({ ...model, code })),
    ),
  )
  // Default rights stand before the file's content, so rights in the file win. The refer
  // "customer" without any gets the form "form_refer_customer"; lists get no default.
  const readSources = (subfolder: string, defaultRights?: (name: string) => SourceFile['rights']) =>
    new Map(
      readAll(subfolder, shapes.sourceFile, (file: SourceFile, name) =>
        sourceOf(name, { rights: defaultRights?.(name), ...file }, models),
      ),
    )
  const refers = readSources('refers', (name) => ({ form: `form_refer_${name}` }))
  // A second pass, because a model may name others that are read after it: both maps must be full
  // by now.
  for (const model of models.values()) {
    folder.within(`models/${model.code}.json`, () => {
      checkReferences(model, refers)
      checkBodies(model, models)
    })
  }

  const lists = readSources('lists')
  // Names are gathered over all models, lists and refers at once, so that each model is checked
  // against the indexes of the others too.
  const indexes = indexNames([...[...models.values()].map(tableSql), ...sortingIndexes({ lists, refers })])
  for (const model of models.values()) {
    folder.within(`models/${model.code}.json`, () => {
      checkTables(model, indexes)
    })
  }

  // Functions drop their file names here, while image menus stay keyed by theirs. Document names
  // lose only the leading "documents/".
  return {
    folder,
    staff: readStaff(folder),
    menu: readMenu(folder),
    languages: folder.readBoth<Language[]>('company/translations.json', shapes.translationsFile).flat(),
    models,
    lists,
    refers,
    mobileMenu: readMobileMenu(folder),
    imageMenus: new Map(readAll<ImageMenu>('image-menus')),
    functions: readAll<PublicFunction>('functions').map(([, content]) => content),
    tags: new Map(Object.entries(readOr<Record<string, Tag[]>>('company/tags.json', {}))),
    documents: folder.filesIn('documents').map((file) => file.replace(/^documents\//, '')),
    documentTemplates: new Map(
      Object.entries(readOr<Record<string, DocumentTemplate>>('documents/templates.json', {})),
    ),
    connections: readOr<Connection[]>('connections/connections.json', [], shapes.connectionsFile),
    samples: folder.read<Samples>('samples.json'),
  }
}

function readStaff(folder: CompanyFolder): Staff {
  const read = <Content>(name: string, check: Check<Content>) =>
    folder.read<Content>(`company/${name}.json`, check)
  // Attendance alone may be missing, and is then empty. The staff check needs all five together.
  const staff = {
    companies: read('companies', shapes.companiesFile),
    departments: read('departments', shapes.departmentsFile),
    positions: read('positions', shapes.positionsFile),
    people: read('people', shapes.peopleFile),
    attendance: folder.find('company/attendance.json') ? read('attendance', shapes.attendanceFile) : [],
  }
  checkStaff(folder, staff)
  return staff
}

function readMenu(folder: CompanyFolder): MenuEntry[] {
  const file = 'company/menu.json'
  // The standard entries come first here, but `mergeMenus` takes the company's own first. Only the
  // own ones have their codes checked.
  const [standard = [], own = []] = folder.readBoth<MenuEntry[]>(file, shapes.menuFile)
  folder.within(file, () => {
    checkCodes(own)
  })
  return mergeMenus(own, standard)
}

function readMobileMenu(folder: CompanyFolder): MobileEntry[] {
  const file = 'company/mobile-menu.json'
  const [standard = [], own = []] = folder.readBoth<MobileEntry[]>(file, shapes.mobileMenuFile)
  return mergeTiles(own, standard)
}
