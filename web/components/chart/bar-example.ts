/**
 * Gives twelve monthly rows of invented figures, keyed by the field names exported beside them.
 */
export const exampleFields = ['蒸发量', '降水量'] as const

/**
 * Each pair follows the order of `exampleFields`.
 */
const figures = [
  [2, 2.6],
  [4.9, 5.9],
  [7, 9],
  [23.2, 26.4],
  [25.6, 28.7],
  [76.7, 70.7],
  [135.6, 175.6],
  [162.2, 182.2],
  [32.6, 48.7],
  [20, 18.8],
  [6.4, 6],
  [3.3, 2.3],
]

/** A year of invented rain. */
export const exampleRows = figures.map(([蒸发量, 降水量], index) => ({
  month: `${index + 1}月`,
  蒸发量,
  降水量,
}))
