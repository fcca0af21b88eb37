import dayjs from 'dayjs'
import { writtenDates } from '@common/written'
import { getLang, isChinese } from '../translation'
import { timestampOf, type DateValue } from './dates'

/** The part of the day that an hour lies in. */
export function getTimeDes(hour: number): string {
  if (hour > 19) return '晚上'
  if (hour > 12) return '下午'
  return hour > 7 ? '上午' : '凌晨'
}

/** When something happened, as lists of messages write it: the last days go by their names. */
export function getDateDes(value?: DateValue): string {
  if (!value) return ''
  const date = dayjs(timestampOf(value))
  if (!date.isValid()) return date.format()
  const daysAgo = dayjs().startOf('day').diff(date.startOf('day'), 'day')
  return (isChinese() ? inChinese : inOtherLanguages)(date, daysAgo)
}

function inChinese(date: dayjs.Dayjs, daysAgo: number): string {
  const name = ['', '昨天', '前天'][daysAgo]
  if (name !== undefined) return name + getTimeDes(date.hour()) + date.format('HH:mm')
  return date.format(date.year() === dayjs().year() ? 'M月D号 HH:mm' : 'YYYY年M月D号 HH:mm')
}

function inOtherLanguages(date: dayjs.Dayjs, daysAgo: number): string {
  const name = ['今天', '昨天'][daysAgo]
  return name ? `${getLang(name)} ${date.format('HH:mm')}` : date.format(writtenDates.datetime)
}
