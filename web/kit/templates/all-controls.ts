/** Templates may use any control of the kit by its tag. */
import 'element-plus/dist/index.css'
import type dayjs from 'dayjs'
import isoWeek from 'dayjs/plugin/isoWeek'
// The kit's own bundle: sharing its modules would bring much of them to every page.
import * as bundle from 'element-plus/dist/index.full.min.mjs'

export const controls: Record<string, unknown> = bundle

// The bundle has a date library of its own, which needs this for "WW".
const dates = controls.dayjs as typeof dayjs
// A plug-in is installed only once, and the client's own library has this one already.
dates.extend((...given) => isoWeek(...given))
