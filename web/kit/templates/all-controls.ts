/** Templates may use any control of the kit by its tag. */
import 'element-plus/dist/index.css'
import type dayjs from 'dayjs'
import chineseDates from 'dayjs/locale/zh-cn'
import isoWeek from 'dayjs/plugin/isoWeek'
// The kit's own bundle: sharing its modules would bring much of them to every page.
import * as bundle from 'element-plus/dist/index.full.min.mjs'
import pageTexts from 'element-plus/es/locale/lang/en'
import { ref } from 'vue'
import type { useLocale } from 'element-plus'

export const controls: Record<string, unknown> = bundle

// The bundle has a date library of its own, which needs this for "WW".
const dates = controls.dayjs as typeof dayjs
// A plug-in is installed only once, and the client's own library has this one already.
dates.extend((...given) => isoWeek(...given))
dates.locale(chineseDates, undefined, true)
// A week picker gives the first day of a row, and a Sunday is counted to the week before.
Object.assign(dates.Ls.en ?? {}, { weekStart: 1, yearStart: 4 })

// It has its own table of texts too, which follows that of the page's other controls.
const texts = (controls.useLocale as typeof useLocale)(ref()).locale.value
Object.defineProperties(texts, { name: { get: () => pageTexts.name }, el: { get: () => pageTexts.el } })
