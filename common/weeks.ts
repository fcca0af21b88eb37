/** Weeks are counted as in ISO 8601: from Monday, and the first one holds the 4th of January. */

/** The pattern names a week and no month or day. Its year is that of the week: 30 December may lie in week 1. */
export function isWeekPattern(pattern: string): boolean {
  const tokens = pattern.replace(/\[[^\]]*]/g, '')
  return tokens.includes('WW') && !/[MDd]/.test(tokens)
}

/** The Monday of a week; nothing where the year has no such week. */
export function mondayOf(year: number, week: number): Date | undefined {
  const daysSinceMonday = (new Date(year, 0, 4).getDay() + 6) % 7
  const dayInWeek = (day: number) => new Date(year, 0, 4 - daysSinceMonday + (week - 1) * 7 + day)
  // A week belongs to the year of its Thursday.
  return dayInWeek(3).getFullYear() === year ? dayInWeek(0) : undefined
}
