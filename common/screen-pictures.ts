/** The pictures that big screens offer, by the folders below `img/screenimg/`. */
export interface ScreenPicture {
  name: string
}

/** Reads "1-3 7" as 1, 2, 3, 7. */
const numbers = (ranges: string): number[] =>
  ranges.split(' ').flatMap((range) => {
    const [first = 0, last = first] = range.split('-').map(Number)
    return Array.from({ length: last - first + 1 }, (_, index) => first + index)
  })

const named = (family: string, ranges: string, extension: 'png' | 'svg' | 'jpg' = 'png') =>
  numbers(ranges).map((number) => `${family}${number}.${extension}`)

/** Names stand in the order of a file listing, where 10 comes before 2. */
const listed = (...names: string[]): readonly ScreenPicture[] =>
  Object.freeze(names.sort((a, b) => (a < b ? -1 : 1)).map((name) => Object.freeze({ name })))

const sourceDrawings =
  '2-14 17-19 21-22 24-29 31-51 57-62 66-117 119-120 130-152 154-156 159 161-174 179 181-188 190-192 206-211 ' +
  '216-217 219-225 228-229 232 234-235 238'

/** Backgrounds of widgets: frames, ornaments, plates. */
export const partimglist = [
  ...listed(...named('partbg/pargbg', '1-177')),
  ...listed(
    ...named('partbg/source', '1 15 16 20 241-246 248-260'),
    ...named('partbg/source', sourceDrawings, 'svg'),
    'partbg/source234 (1).svg',
  ),
  ...listed(...named('partbg/pg', '1-31')),
]

/** What stands behind titles. */
export const partheadbg = listed(
  ...named('parthead/head', '1-26 62-101'),
  ...named('parthead/head', '27-61', 'svg'),
)

export const particon = listed(...named('icon/icon', '1-140'))

export const screenbg = listed(...named('screenbg/bg', '1-17 20-48'), ...named('screenbg/bg', '3', 'jpg'))
