/*
 * Checks the codes by which companies, departments, people and attendance entries name one
 * another. The sets of known codes are built first, from all lists, so the order of the checks
 * doesn't matter to them. Each check then goes to folder.within with the path of its file, and
 * throws at the first fault it meets.
 */
import type { Staff } from './company'
import type { CompanyFolder } from './folder'

/** Finds whom or what the files of a company's people name without there being one. */
export function checkStaff(
  folder: CompanyFolder,
  { companies, departments, people, attendance }: Staff,
): void {
  const known = {
    company: new Set(companies.map(({ code }) => code)),
    department: new Set(departments.map(({ code }) => code)),
    person: new Set(people.map(({ code }) => code)),
  }
  // An empty or absent code names nobody and passes.
  function check(owner: string, kind: keyof typeof known, code: string | undefined): void {
    if (code && !known[kind].has(code))
      throw new Error(`"${owner}" names a ${kind} that is not there: "${code}"`)
  }
  // The keys are also the names of the files under company/.
  const files: Record<string, () => void> = {
    companies() {
      checkSome(companies)
      for (const { code, head } of companies) check(code, 'person', head)
    },
    departments() {
      checkSome(departments)
      const parents = new Map(departments.map(({ code, parent }) => [code, parent]))
      for (const { code, company, parent, head, leader } of departments) {
        // A parent that doesn't exist merely ends this walk; the check of the parent below reports
        // it.
        if (leadsBack(code, parents)) throw new Error(`"${code}" is below itself`)
        check(code, 'company', company)
        check(code, 'department', parent)
        for (const person of [head, leader]) check(code, 'person', person)
      }
    },
    people() {
      checkSome(people)
      // Sessions are named by the code, "&" and a key, and blanks around a typed name are left out.
      const stranger = people.find(({ code }) => code.includes('&') || code !== code.trim())
      if (stranger)
        throw new Error(`nobody can sign in as "${stranger.code}": leave out "&" and blanks around it`)
      for (const { code, department, otherCompanies = [] } of people) {
        check(code, 'department', department)
        for (const company of otherCompanies) check(code, 'company', company)
      }
    },
    attendance() {
      // Unlike the other three lists, this one may be empty.
      checkCodes(attendance)
      for (const { code, company } of attendance) check(code, 'company', company)
    },
  }
  for (const [name, work] of Object.entries(files)) folder.within(`company/${name}.json`, work)
}

function leadsBack(code: string, parents: ReadonlyMap<string, string | undefined>): boolean {
  const seen = new Set<string>()
  // With A below B and B below A, the walk from A meets B, then A: true. From C below A it meets
  // A, B and A again, and "seen" ends it with false; the loop is reported at A.
  for (let above = parents.get(code); above && !seen.has(above); above = parents.get(above)) {
    if (above === code) return true
    seen.add(above)
  }
  return false
}

interface Coded {
  code: string
  items?: Coded[]
}

/**
 * Nested items join one flat list at any depth, so an item can't share a code with its parent
 * either.
 */
export const codesOf = (entries: Coded[]): string[] =>
  entries.flatMap(({ code, items = [] }) => [code, ...codesOf(items)])

function checkSome(entries: Coded[]): void {
  if (!entries.length) throw new Error('there must be at least one entry')
  checkCodes(entries)
}

export function checkCodes(entries: Coded[]): void {
  const codes = codesOf(entries)
  // In a, b, a the last one stands at 2 but is first found at 0, so it is the twin.
  const twin = codes.find((code, place) => codes.indexOf(code) < place)
  if (twin !== undefined) throw new Error(`two entries have the code "${twin}"`)
}
