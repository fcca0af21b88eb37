/*
 * Invents two series of 19 bubbles, one for each year, by arithmetic on the letter's index, so
 * every call gives the same figures. A letter keeps its people in both years, while its other two
 * figures are higher or equal in the later one.
 */
import { say } from '@common/sentence'
import { getLang } from '@/lib/translation'

/** Years of invented countries: value per head, age, people, name, year. */
type Example = [x: number, y: number, people: number, name: string, year: number]

const years = [1990, 2015]
const letters = 'ABCDEFGHIJKLMNOPQRS'

const examplesOf = (year: number, later: number) =>
  [...letters].map<Example>((letter, index) => [
    Math.round(1500 + ((index * 7919) % 19) * 1650 * (1 + later * 0.5)),
    Math.round(12 + ((index * 7) % 19) * 3.6 + later * 14),
    Math.round(4e6 + ((index * 104729) % 23) ** 2 * 9e5),
    getLang(say`地区${letter}`),
    year,
  ])

const later = {
  shadowBlur: 10,
  shadowColor: 'rgba(25, 100, 150, 0.5)',
  shadowOffsetY: 5,
  color: {
    type: 'radial',
    x: 0.4,
    y: 0.3,
    r: 1,
    colorStops: [
      { offset: 0, color: 'rgb(129, 227, 238)' },
      { offset: 1, color: 'rgb(25, 183, 207)' },
    ],
  },
}

export const exampleSeries = () =>
  years.map((year, index) => ({
    name: String(year),
    data: examplesOf(year, index),
    // People count as area: 4 million give 2000 / 500 = 4 pixels, the largest about 42.
    size: ([, , people]: Example) => Math.sqrt(people) / 500,
    ...(index && { itemStyle: later }),
  }))
