import { shallowRef } from 'vue'

const told = shallowRef('')

/** The company's day, at its first moment. People travel, and their clocks with them: those only stand in for the server. */
export function today(): Date {
  const day = new Date(told.value || Date.now())
  day.setHours(0, 0, 0, 0)
  return day
}

/** The server's word for it, with "/" between its parts. */
export const setToday = (day: string): unknown => day && (told.value = day)

export const isAfterToday = (day: Date): boolean => new Date(day).setHours(0, 0, 0, 0) > today().getTime()
