/** Settings that are numbers, with the least that the kit can draw. */
const least: Readonly<Record<string, number>> = {
  activeTimeGap: 100,
  arcLineWidth: 0,
  borderGap: 0,
  borderRadius: 0,
  borderWidth: 0,
  fontSize: 1,
  headerHeight: 0,
  lineWidth: 0,
  max: -Infinity,
  min: -Infinity,
  rowGap: 0,
  rowNum: 1,
  toFixed: 0,
  waitTime: 300,
  waveHeight: 0,
  waveNum: 1,
  waveOpacity: 0,
}

/** The settings that have a value which the kit can draw: in place of all others it takes its own. */
export function given<Settings extends object>(settings: Settings): Partial<Settings> {
  return Object.fromEntries(
    Object.entries(settings).flatMap(([name, value]) => {
      const smallest = least[name]
      const kept = smallest === undefined ? value : amount(value, smallest)
      if (kept === undefined || kept === null || kept === '') return []
      return [[name, isPlain(kept) ? given(kept) : kept]]
    }),
  ) as Partial<Settings>
}

function amount(value: unknown, smallest: number): number | undefined {
  const number = Number.parseFloat(String(value))
  return number >= smallest ? number : undefined
}

const isPlain = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype
