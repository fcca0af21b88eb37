/** What stands in the files that a company writes itself. */
import {
  day,
  filled,
  flag,
  listOf,
  mapOf,
  number,
  oneOf,
  record,
  simple,
  text,
  textOrNumber,
  time,
  whole,
  yesOrNo,
  type Check,
} from './checks'
import type { DataModel, ModelField } from './model'

const rightNames = ['user', 'designer', 'admin']

/** Joined by ",". */
const rights: Check<string> = (value, place) => {
  text(value, place)
  for (const right of String(value).split(',')) oneOf(...rightNames)(right, place)
}

const field = record(
  {
    name: filled,
    title: filled,
    type: oneOf('text', 'number', 'integer', 'flag', 'date', 'datetime', 'list'),
  },
  {
    precision: whole,
    length: whole,
    value: textOrNumber,
    refer: record({ type: filled, from: filled, to: filled }),
    choices: listOf(record({ code: text, name: text })),
  },
)

export const modelFile = record(
  { title: filled, key: filled, fields: listOf(field) },
  {
    bodies: listOf(record({ name: filled, title: filled, fields: listOf(field) }, { required: yesOrNo })),
    numbering: record({ prefix: text, digits: whole }),
    summary: listOf(text),
    views: mapOf(filled),
    rights,
    flow: yesOrNo,
    audit: yesOrNo,
  },
)

const access: Check = (value, place) =>
  (typeof value === 'string' ? rights : record({ form: filled }))(value, place)

export const sourceFile = record(
  { title: filled },
  {
    model: filled,
    fields: listOf(field),
    sql: listOf(text),
    params: mapOf(textOrNumber),
    identity: filled,
    condition: text,
    sort: listOf(record({ property: filled, direction: oneOf('asc', 'desc') })),
    said: filled,
    rights: access,
  },
)

const groupCode = simple('a text of 4 characters', (value) => typeof value === 'string' && value.length === 4)

const menuEntry = { page: text, openType: oneOf('inner', 'newwin'), rights, icon: text, workItem: yesOrNo }

const menuEntries: Check = (value, place) =>
  listOf(record({ code: filled, name: filled }, { ...menuEntry, items: menuEntries }))(value, place)

/** Functions stand in groups, which clients know by the length of their codes. */
export const menuFile = listOf(
  record({ code: groupCode, name: filled, items: menuEntries }, { rights, icon: text }),
)

const tiles: Check = (value, place) =>
  listOf(
    record(
      { id: filled, text: filled },
      { imgurl: text, url: text, funtype: text, funcode: text, rights, children: tiles },
    ),
  )(value, place)

export const mobileMenuFile = listOf(record({ id: filled, text: filled, children: tiles }, { rights }))

/** The code names a file of the data folder. "company" stands for the company's own records. */
const connectionCode = simple<string>(
  'the name of a file without ".db", and not "company"',
  (value) => typeof value === 'string' && /^[^/\\]+$/.test(value) && value !== 'company',
)

export const connectionsFile = listOf(record({ code: connectionCode, name: filled }))

export const companiesFile = listOf(record({ code: filled, name: filled }, { head: text }))

export const departmentsFile = listOf(
  record({ code: filled, name: filled }, { company: text, parent: text, head: text, leader: text }),
)

export const peopleFile = listOf(
  record(
    { code: filled, name: filled },
    {
      /** The first one without it, and so for the company of a department. */
      department: text,
      /** A code of `positions`, or the position itself. */
      position: text,
      rights,
      kind: oneOf('inner', 'outer'),
      mobile: text,
      email: text,
      otherCompanies: listOf(text),
      confirmsBySms: yesOrNo,
      mustChangePassword: yesOrNo,
    },
  ),
)

const clockTime = simple<string>(
  'a time such as "08:30"',
  (value) => typeof value === 'string' && /^([01]\d|2[0-3]):[0-5]\d$/.test(value),
)

const shift: Check<[begins: string, ends: string]> = (value, place) => {
  listOf(clockTime)(value, place)
  if ((value as unknown[]).length !== 2)
    throw new Error(`${place ?? 'a shift'} must be two times: when it begins, and when it ends`)
}

export const attendanceFile = listOf(
  record(
    // "01": at a place and by shifts; "02": anywhere, at any time.
    { code: filled, name: filled, kind: oneOf('01', '02'), latitude: number, longitude: number },
    {
      /** In metres, within which people count as being there. */
      distance: whole,
      photo: yesOrNo,
      /** Whose people belong to it; everybody without it. */
      company: text,
      shifts: listOf(shift),
    },
  ),
)

export const positionsFile = mapOf(text)

export const translationsFile = listOf(record({ lang: filled, name: filled, texts: mapOf(text) }))

/** What records hold in fields of each type. */
export const valueChecks: Record<ModelField['type'], Check> = {
  text,
  number,
  integer: number,
  flag,
  date: day,
  datetime: time,
  list: text,
}

function rowOf(fields: readonly ModelField[], more: Record<string, Check> = {}): Check {
  const values = fields.map(({ name, type, choices }) => [
    name,
    type === 'text' && choices ? oneOf('', ...choices.map(({ code }) => code)) : valueChecks[type],
  ])
  return record({}, { ...(Object.fromEntries(values) as Record<string, Check>), ...more })
}

/** The records that a model begins with. */
export const rowsFile = ({ fields, bodies = [] }: DataModel): Check =>
  listOf(
    rowOf(fields, {
      keyid: filled,
      zolva_maker: text,
      ...Object.fromEntries(bodies.map((body) => [body.name, listOf(rowOf(body.fields))])),
    }),
  )
