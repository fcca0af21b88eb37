import { withoutBrackets } from '../../common/condition/print'
import { constantsOf, isOrder, isPart, type Test } from '../../common/condition/tests'
import { say, type Sentence, typed, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import type { Lookups } from '../core/lookups'
import type { HeldColumn, HeldValues } from './held-values'
import { holdsPart, holdsValue } from './stored-constant'

/** With the values that there are, if they are few. */
function withOffer(fault: Sentence, db: Lookups, { rows }: HeldValues, column: HeldColumn = 'name'): Words {
  const texts = db.list(`select distinct ${column} from ${rows.text} limit 9`, ...rows.values)
  return texts.length < 9 ? say`${fault}，可以是：${texts}` : fault
}

const noSuchValue = (
  db: Lookups,
  held: HeldValues,
  title: string,
  value: string,
  column?: HeldColumn,
): Words => withOffer(say`“${title}”的值不会是“${typed(shortened(value))}”`, db, held, column)

function noSuchPart(db: Lookups, held: HeldValues, title: string, pattern: string): Words {
  const part = withoutBrackets(pattern.replace(/^%|%$/g, ''))
  return withOffer(say`“${title}”的值都不含“${typed(shortened(part))}”`, db, held, held.shown[0])
}

/** Why new conditions don't take a name, alone or among others: no form calls the choice like that any more. */
function formerName({ former }: HeldValues, title: string, value: string): Words | undefined {
  const found = former?.find(({ name }) => name === value || value.split(',').includes(name))
  return found && say`“${title}”的“${typed(found.name)}”在表单中叫“${found.now}”`
}

/** What a test looks for and a field can't hold, each of several values by itself. Any text may come before or after others. */
export function neverHeld(db: Lookups, held: HeldValues, test: Test): string[] {
  if (isPart(test)) return constantsOf(test).filter((part) => !holdsPart(db, held, part))
  if (isOrder(test)) return []
  const isLost = (value: string) => value.trim() !== '' && !holdsValue(db, held, value)
  return constantsOf(test).flatMap((value) => (isLost(value) ? value.split(',').filter(isLost) : []))
}

/** Why a test asks in vain, or by a former name: its field can't hold what it looks for. It offers what can be written there. */
export function vainTest(
  db: Lookups,
  held: HeldValues | undefined,
  title: string,
  test: Test,
  written: HeldColumn = 'name',
): Words | undefined {
  if (!held || isOrder(test)) return undefined
  const [former] = isPart(test)
    ? []
    : constantsOf(test).flatMap((value) => formerName(held, title, value) ?? [])
  if (former || !held.isClosed) return former
  const [vain] = neverHeld(db, held, test)
  if (vain === undefined) return undefined
  return isPart(test) ? noSuchPart(db, held, title, vain) : noSuchValue(db, held, title, vain, written)
}
